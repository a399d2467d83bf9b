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

    /// One that is loaded already.
    explicit ResourceHandle( SharedPtr<ResourceType> resource )
        : m_name( resource->GetNameId() )
        , m_resource( std::move( resource ) )
    {
    }

    IdString GetName() const { return m_name; }

    /// The resource, loaded if need be. It is null while it cannot be had, which is reported once; then it comes late
    /// or is mended. One whose file has changed gives way to the new one, if that is faultless. To ask in every frame
    /// costs next to nothing.
    const SharedPtr<ResourceType>& Get() { return Ask( true ); }

    /// Get for those who tell themselves that there is none of the name.
    const SharedPtr<ResourceType>& TryGet() { return Ask( false ); }

    bool operator==( const ResourceHandle& other ) const { return m_name == other.m_name; }

    static void Describe( TypeBuilder<ResourceHandle>& type )
    {
        type.Flags( TF_SELF_NAMED ).CompareWhole().template Serializer<&Serialize>();
    }

private:
    const SharedPtr<ResourceType>& Ask( bool isReported )
    {
        if ( const std::uint32_t count = ResourceManager::GetChangeCount(); m_changeCount != count )
        {
            m_changeCount = count;
            if ( !m_resource || m_resource->GetState() != ResourceState::Loaded )
                if ( SharedPtr<ResourceType> latest =
                         ResourceManager::Instance()->LoadOnce<ResourceType>( m_name, isReported ) )
                    m_resource = std::move( latest );
        }
        return m_resource;
    }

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
    std::uint32_t m_changeCount = 0; ///< the manager's when it was last asked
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
