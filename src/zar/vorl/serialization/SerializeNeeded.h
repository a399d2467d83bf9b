#pragma once

#include <vorl/reflection/TypeRegistry.h>
#include <vorl/serialization/SerializationArchive.h>

namespace Vorl
{

/// For a value that what follows depends on: where it is missing, the archive fails instead of going on.
inline void SerializeNeeded( SerializationArchive& archive, const Type& type, const char* name, void* value )
{
    const SalvageScope whole( archive, false );
    if ( !archive.SerializeNamedValue( type, name, value ) )
        archive.Fail( UtfString( "no `" ) + name + "`" );
}

template<class T>
void SerializeNeeded( SerializationArchive& archive, T& value, const char* name = GetTypeName<T>() )
{
    SerializeNeeded( archive, *GetTypeRegistry().GetType<T>(), name, &value );
}

/// For an object in a row of others, each under the name of its type. A text can go on behind one that is missing or
/// cannot be read: that is reported, and answered by false.
inline bool SerializeNext( SerializationArchive& archive, const Type& type, void* object )
{
    if ( !archive.IsText() )
    {
        if ( !archive.SerializeNamedValue( type, type.GetName(), object ) )
            archive.Fail( UtfString( "no `" ) + type.GetName() + "`" );
        return true;
    }
    const auto serialize = [&]
    {
        if ( const char* const next = archive.NextChildName();
             !next || UtfStringView( next ) != type.GetName() )
            archive.Fail( UtfString( "no `" ) + type.GetName() + "`" );
        archive.SerializeNamedValue( type, type.GetName(), object );
    };
    return archive.TrySerialize( serialize, false );
}

} // namespace Vorl
