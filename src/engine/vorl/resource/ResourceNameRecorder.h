#pragma once

#include <vorl/base/IdString.h>
#include <vorl/reflection/TypeName.h>
#include <vorl/serialization/Recorder.h>
#include <vorl/serialization/SerializationArchive.h>

namespace Vorl
{

/// What a file needs.
struct NamedResource
{
    TypeHash type;
    IdString name;

    bool operator==( const NamedResource& ) const = default;
};

/// Collects the resources that are named by what is read from archives: by handles, holders and SerializeResource,
/// however deep they lie. Each stands there once.
class ResourceNameRecorder : public Recorder<NamedResource>
{
public:
    /// For serializers that have read the name of a resource. An empty one is left out.
    static void Note( TypeHash type, UtfStringView name );
};

/// The serializer of a field that holds the name of a resource as an IdString or a UtfString:
///
///     type.Field( "mesh", &MeshDesc::mesh ).Serializer<&SerializeResourceName<Mesh, IdString>>();
template<class ResourceType, class Text>
bool SerializeResourceName( SerializationArchive& archive, Text& text, const char* name )
{
    if ( !archive.Serialize( name, text ) || !archive.IsLoading() )
        return true;
    if constexpr ( std::is_same_v<Text, IdString> )
        ResourceNameRecorder::Note( GetTypeHash<ResourceType>(), text.GetString() );
    else
        ResourceNameRecorder::Note( GetTypeHash<ResourceType>(), text );
    return true;
}

} // namespace Vorl
