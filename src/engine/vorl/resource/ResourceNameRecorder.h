#pragma once

#include <vorl/base/IdString.h>
#include <vorl/base/Vector.h>
#include <vorl/reflection/TypeName.h>
#include <vorl/serialization/SerializationArchive.h>

namespace Vorl
{

/// While it lives, it collects the resources that are named by what its thread reads from archives: by
/// handles, holders and SerializeResource, however deep they lie. So a plug-in learns what a file needs.
///
///     ResourceNameRecorder recorder;
///     archive.SerializeValue( blueprint );
///     for ( const auto& [type, name] : recorder.GetNames() ) ...
class ResourceNameRecorder
{
public:
    struct Name
    {
        TypeHash type;
        IdString name;
    };

    ResourceNameRecorder();
    ~ResourceNameRecorder();

    ResourceNameRecorder( const ResourceNameRecorder& ) = delete;
    ResourceNameRecorder& operator=( const ResourceNameRecorder& ) = delete;

    /// In the order in which they were read, each once.
    const Vector<Name>& GetNames() const { return m_names; }

    /// For serializers that have read the name of a resource. An empty one is left out.
    static void Note( TypeHash type, UtfStringView name );

private:
    ResourceNameRecorder* const m_outer;
    Vector<Name> m_names;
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
