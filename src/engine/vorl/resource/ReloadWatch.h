#pragma once

#include <mutex>
#include <optional>

#include <vorl/base/UnorderedMap.h>
#include <vorl/resource/Resource.h>
#include <vorl/resource/ResourceManagerListener.h>
#include <vorl/vfs/VfsListener.h>

namespace Vorl
{

class ResourceManager;
class Vfs;

/// Knows what the resources of one type are made of besides their own file, and has them made anew when any of that
/// changes. Their plug-in gets those parts through it while it prepares, or names them; any thread may call it.
///
///     m_watch.Forget( material );
///     const SharedPtr<Texture> texture = m_watch.Load<Texture>( material, name );
class ReloadWatch final : ResourceManagerListener
{
public:
    explicit ReloadWatch( TypeHash userType )
        : m_userType( userType )
    {
    }

    /// With the types of the resources that are parts.
    void Start( ResourceManager& manager, Vfs& vfs, Vector<TypeHash> partTypes = {} );
    void Stop();

    /// A resource is about to name its parts anew.
    void Forget( const Resource& user );

    /// A part that is known by a name: a file, a shared set.
    void Watch( const Resource& user, UtfStringView name );

    /// Another resource, whether it is loaded or not.
    void Watch( const Resource& user, const Resource& part ) { Add( user, Part( &part ) ); }

    /// Nothing when there is no such file.
    std::optional<std::string> ReadFile( const Resource& user, const std::string& path );

    /// Another resource, loaded; null when it cannot be had, and then its coming counts as a change.
    template<class T>
    SharedPtr<T> Load( const Resource& user, UtfStringView name )
    {
        return std::static_pointer_cast<T>( Load( user, name, GetTypeHash<T>() ) );
    }

    void OnChanged( UtfStringView name );
    void OnFilesChanged( VfsNames paths );

private:
    using Part = std::uint64_t; ///< the hash of a name, or the address of a resource

    static Part ToPart( UtfStringView name );

    SharedPtr<Resource> Load( const Resource& user, UtfStringView name, TypeHash type );
    void Add( const Resource& user, Part part );
    void ReloadUsers( Part part );

    void OnResourceLoaded( const SharedPtr<Resource>& resource ) override;
    void OnResourceReplaced( const SharedPtr<Resource>& former, const SharedPtr<Resource>& ) override;

    const TypeHash m_userType;
    ResourceManager* m_manager = nullptr;
    Vfs* m_vfs = nullptr;
    Vector<TypeHash> m_partTypes;

    std::mutex m_mutex; ///< guards the two tables, which tell the same
    UnorderedMap<StringHash, Vector<Part>> m_parts;
    UnorderedMap<Part, UnorderedSet<StringHash>> m_users;
};

/// A whole file; nothing when there is none.
std::optional<std::string> ReadWholeFile( Vfs& vfs, const std::string& path );

} // namespace Vorl
