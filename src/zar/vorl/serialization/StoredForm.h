#pragma once

#include <vorl/reflection/Type.h>

namespace Vorl
{

class SerializationArchive;

/// A hash of what a binary archive stores of a type: the names and types of its fields in their order, and of
/// all that lies in them. What serializers in code do is no part of it, and neither are enumerators.
std::uint32_t HashStoredForm( const Type& type );

/// What an archive holds of a type.
struct SavedForm
{
    UtfString name;
    std::uint32_t hash = 0;
    Vector<std::uint32_t> enumerators;
};

/// Stores the names and forms of types, and of the enumerations in them. When one has another form by now, reading
/// fails and names it. Those that are not there are answered: they are gone, or made only when somebody asks for them.
Vector<SavedForm> SerializeForms( SerializationArchive& archive, const Vector<const Type*>& types );

/// Fails unless a type still has the form that it had, and all the enumerators; new ones do no harm.
void CheckForm( SerializationArchive& archive, const Type& type, const SavedForm& saved );

/// Logs that there is no such type any more.
void LogLostType( UtfStringView name );

} // namespace Vorl
