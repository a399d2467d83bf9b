#pragma once

#include <vorl/resource/ResourceManager.h>
#include <vorl/resource/ResourceNameRecorder.h>
#include <vorl/serialization/SerializationArchive.h>

namespace Vorl
{

/// The name of a resource, which is loaded when it is first needed. It is stored as the name alone:
///
///     struct SpawnPointComponent { ResourceHandle<EntityBlueprint> blueprint; };
///
/// One handle must not be asked from two threads at once.
template<class ResourceType>
class ResourceHandle
{
public:
    ResourceHandle() = default;

    explicit ResourceHandle( IdString name )
        : m_name( name )
    {
    }

    IdString GetName() const { return m_name; }

    /// The resource, loaded if need be; null, after a report, when it cannot be had. One whose file has changed
    /// gives way to the new one.
    const SharedPtr<ResourceType>& Get()
    {
        if ( !m_resource || m_resource->GetState() != ResourceState::Loaded )
            m_resource = ResourceManager::Instance()->Load<ResourceType>( m_name );
        return m_resource;
    }

    bool operator==( const ResourceHandle& other ) const { return m_name == other.m_name; }

    static void Describe( TypeBuilder<ResourceHandle>& type )
    {
        type.Flags( TF_SELF_NAMED ).CompareWhole().template Serializer<&Serialize>();
    }

private:
    static bool Serialize( SerializationArchive& archive, ResourceHandle& handle, const char* name )
    {
        UtfString text = handle.m_name.GetString();
        if ( archive.Serialize( name, text ) && archive.IsLoading() )
        {
            handle = ResourceHandle( IdString( text ) );
            ResourceNameRecorder::Note( GetTypeHash<ResourceType>(), text );
        }
        return true;
    }

    IdString m_name;
    SharedPtr<ResourceType> m_resource;
};

template<class ResourceType>
struct TypeNameOf<ResourceHandle<ResourceType>>
{
    static constexpr auto value = FixedText{ "ResourceHandle_" } + TypeNameOf<ResourceType>::value;
};

/// Nobody needs to file it.
template<class ResourceType>
inline constexpr bool cDescribedWhenMade<ResourceHandle<ResourceType>> = true;

} // namespace Vorl
