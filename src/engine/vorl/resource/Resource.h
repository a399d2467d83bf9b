#pragma once

#include <atomic>

#include <vorl/base/IdString.h>
#include <vorl/base/Vector.h>
#include <vorl/reflection/SelfAwareType.h>

namespace Vorl
{

enum class ResourceState : std::int32_t
{
    Failed = 1, ///< the last attempt to load it; the next request makes another one
    Loaded = 2,
    Loading = 4, ///< it waits for that, or is at it
    Unloaded = 8,
    Replaced = 16 ///< loaded, but its file has changed and the manager has a newer one
};

/// The base of everything that is loaded by name: meshes, materials, textures and so on. See ResourceManager
/// for how to get one, and ResourcePlugin for how a type of resources is loaded.
class Resource : public SelfAwareType
{
public:
    explicit Resource( UtfStringView name )
        : m_name( name )
        , m_nameId( name )
        , m_key( m_nameId.GetStringHash() )
    {
    }

    Resource( const Resource& ) = delete;
    Resource& operator=( const Resource& ) = delete;

    const UtfString& GetName() const { return m_name; }

    IdString GetNameId() const { return m_nameId; }

    /// For resources whose file has another name for them. The manager still knows them by the first one.
    void SetName( UtfStringView name )
    {
        m_name = name;
        m_nameId = name;
    }

    ResourceState GetState() const { return m_state; }

    /// Whether it can be used.
    bool IsLoaded() const
    {
        const ResourceState state = m_state;
        return state == ResourceState::Loaded || state == ResourceState::Replaced;
    }

    /// Whether the manager has it, or had it until there was a newer one. Others were made in memory.
    bool IsManaged() const { return m_isManaged; }

    /// Whether somebody has asked for it in vain, as its file came late or was broken.
    bool HasBeenMissed() const { return m_hasBeenMissed; }

    /// Another resource that has to be loaded before this one counts as loaded, and that lives as long. To be
    /// called before this one is loaded, or while its plug-in prepares it.
    void AddDependency( TypeHash type, IdString name ) { m_dependencies.push_back( { type, name } ); }

    template<class T>
    void AddDependency( IdString name )
    {
        AddDependency( Vorl::GetTypeHash<T>(), name );
    }

    /// AddDependency for one that this resource can do without, should it be missing or broken.
    void AddOptionalDependency( TypeHash type, IdString name )
    {
        m_dependencies.push_back( { type, name, true } );
    }

private:
    friend class ResourceLoadQueue;
    friend class ResourceLoadWorker;
    friend class ResourceManager;
    friend class ResourcePlugin;

    struct Dependency
    {
        TypeHash type;
        IdString name;
        bool isOptional = false;
    };

    bool CannotDoWithout( const Resource& other ) const
    {
        for ( const auto& [type, name, isOptional] : m_dependencies )
            if ( !isOptional && name.GetStringHash() == other.m_key )
                return true;
        return false;
    }

    UtfString m_name;
    IdString m_nameId;
    StringHash m_key; ///< by which its plug-in knows it
    std::atomic<ResourceState> m_state = ResourceState::Unloaded;
    std::atomic<bool> m_hasBeenMissed = false;
    bool m_isManaged = false; ///< settled before others see it
    Vector<Dependency> m_dependencies;
    Vector<SharedPtr<Resource>> m_held; ///< the dependencies, once they are known to be there
};

} // namespace Vorl
