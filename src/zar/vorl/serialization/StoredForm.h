#pragma once

#include <vorl/reflection/Type.h>

namespace Vorl
{

class SerializationArchive;

/// A hash of what a binary archive stores of a type: the names and types of its fields in their order, and of
/// all that lies in them. What serializers in code do is no part of it, and neither are enumerators.
std::uint32_t HashStoredForm( const Type& type );

/// Stores the names and forms of types, of those that derive from the types of their fields, and of the enumerations in
/// them. When one has another form by now, reading fails and names it. An enumeration may have got new values.
void SerializeForms( SerializationArchive& archive, Vector<const Type*> types );

/// Logs that there is no such type any more.
void LogLostType( UtfStringView name );

} // namespace Vorl
