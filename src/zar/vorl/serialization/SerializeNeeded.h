#pragma once

#include <vorl/reflection/TypeRegistry.h>
#include <vorl/serialization/SerializationArchive.h>

namespace Vorl
{

/// For a value that what follows depends on: where it is missing, the archive fails instead of going on.
inline void SerializeNeeded( SerializationArchive& archive, const Type& type, const char* name, void* value )
{
    if ( !archive.SerializeNamedValue( type, name, value ) )
        archive.Fail( UtfString( "no `" ) + name + "`" );
}

template<class T>
void SerializeNeeded( SerializationArchive& archive, T& value, const char* name = GetTypeName<T>() )
{
    SerializeNeeded( archive, *GetTypeRegistry().GetType<T>(), name, &value );
}

} // namespace Vorl
