#pragma once

#include <vorl/io/Path.h>
#include <vorl/resource/ResourcePlugin.h>
#include <vorl/serialization/SerializationArchive.h>

namespace Vorl
{

/// Reads the value that a key-value file holds under the name of its type. False after a report; a file without
/// such a value throws.
bool ReadTextResource( MemoryStream& file, const Type& type, void* value );

template<class T>
bool ReadTextResource( MemoryStream& file, T& value )
{
    return ReadTextResource( file, *GetTypeRegistry().GetType<T>(), &value );
}

/// The plug-in of resources that people write: each is known by the name of its file, in whatever folder, and
/// read by the text archive.
template<class T>
class TextResourcePlugin : public ResourcePluginOf<T>
{
public:
    using ResourcePluginOf<T>::ResourcePluginOf;

protected:
    UtfString GetResourceName( UtfStringView path ) const override
    {
        return GetFileNameWithoutExtension( path );
    }

    bool Prepare( T& resource, MemoryStream& file ) override { return ReadTextResource( file, resource ); }
};

} // namespace Vorl
