#pragma once

#include <vorl/reflection/Type.h>

namespace Vorl
{

/// A hash of what a binary archive stores of a type: the names and types of its fields in their order, and of
/// all that lies in them. What serializers in code do is no part of it.
std::uint32_t HashStoredForm( const Type& type );

/// Binary archives know no names, so whoever keeps them from one version of a program to the next stores this in front:
/// the names and forms of the types whose objects follow, and of those that derive from the types of their fields. When
/// one has another form by now, reading fails and names it. Nothing happens in a text, which tells all that by itself.
void SerializeForms( SerializationArchive& archive, Vector<const Type*> types = {} );

/// Logs that there is no such type any more.
void LogLostType( UtfStringView name );

} // namespace Vorl
