#pragma once

#include <vorl/reflection/Type.h>

namespace Vorl
{

/// A hash of what a binary archive stores of a type: the names and types of its fields in their order, and of
/// all that lies in them. Binary archives know no names, so whoever keeps them from one version of a program to
/// the next stores this too, and reads only what has the same:
///
///     archive.Serialize( "form", form ); // written as HashStoredForm( type )
///     RequireStoredForm( archive, type, form );
///
/// Types that derive from that of a field are not part of it, nor is what serializers in code do.
std::uint32_t HashStoredForm( const Type& type );

/// Adds the types that derive from those of fields, whose objects may stand there too.
void AddDerivedTypes( Vector<const Type*>& types );

/// Fails, and names the type, when its hash is another one by now.
void RequireStoredForm( const SerializationArchive& archive, const Type& type, std::uint32_t form );

} // namespace Vorl
