#pragma once

#include <atomic>
#include <shared_mutex>

#include <vorl/base/UnorderedMap.h>
#include <vorl/report/Message.h>
#include <vorl/report/Report.h>
#include <vorl/resource/Resource.h>
#include <vorl/vfs/VfsListener.h>

namespace Vorl
{

class OgreResourceGroup;
class ResourceLoadWorker;
class ResourceManagerListener;
class ResourcePlugin;
class Vfs;

/// Owns everything that is loaded by name, and has it loaded when somebody wants it:
///
///     SharedPtr<Mesh> mesh = ResourceManager::Instance()->Load<Mesh>( "meshes/rock.mesh" );
///
/// Resources are the mounted files of those types that have a ResourcePlugin. A loaded resource whose file
/// changes is loaded anew and replaced; ResourceManagerListener tells of that. Every function may be called
/// from any thread.
class ResourceManager final : public VfsListener
{
public:
    static ResourceManager* Instance();

    ResourceManager();
    ~ResourceManager() override;

    ResourceManager( const ResourceManager& ) = delete;
    ResourceManager& operator=( const ResourceManager& ) = delete;

    /// Finds the files of the plug-ins and starts loading. The file system has to live until Shutdown. If there
    /// is a rendering library, it finds its files there as well.
    void Initialize( Vfs* vfs );

    /// Ends all loading. What is loaded stays. A second time it does nothing.
    void Shutdown();

    /// Shutdown, and lets go of all plug-ins with their resources, which must not outlive the render system that has
    /// their buffers. Initialize begins anew after it.
    void Clear();

    /// Has a type's resources managed. That the type has a plug-in already is reported and changes nothing.
    void AddPlugin( UniquePtr<ResourcePlugin> plugin );

    /// The plug-in of a type; that there is none is reported and gives null.
    ResourcePlugin* GetPlugin( TypeHash type );

    /// The resource of that name as it is, or null when there is none.
    SharedPtr<Resource> FindResource( StringHash name, TypeHash type );

    /// FindResource that has it loaded unless it is. With `wait` it returns when that is done or has failed: ask the
    /// resource which. One that there is no file of yet is loaded when a file brings it.
    SharedPtr<Resource> LoadResource( StringHash name, TypeHash type, bool wait );

    /// LoadResource for a plug-in that prepares: of one that is being made anew it waits for the new one.
    SharedPtr<Resource> LoadLatest( StringHash name, TypeHash type );

    /// For who asks again and again, as a ResourceHandle does: what has failed is not read anew before its file
    /// changes, and a name that there is none of is reported once. Null when it cannot be had.
    template<class T>
    SharedPtr<T> LoadOnce( IdString name, bool isReported = true )
    {
        return std::static_pointer_cast<T>(
            LoadOnce( name, GetTypeHash<T>(), GetTypeName<T>(), isReported ) );
    }

    /// Grows whenever a resource comes, is loaded or replaced, or fails.
    static std::uint32_t GetChangeCount() { return s_changeCount.load( std::memory_order_acquire ); }

    /// For plug-ins and loaders.
    static void NoteChange() { ++s_changeCount; }

    /// Has a resource made anew as if its file had changed.
    void Reload( StringHash name, TypeHash type );

    /// A loaded resource. Null, after a report, when there is none of that name or it cannot be loaded.
    template<class T>
    SharedPtr<T> Load( UtfStringView name )
    {
        return LoadAs<T>( name, name );
    }

    template<class T>
    SharedPtr<T> Load( IdString name )
    {
        return LoadAs<T>( name.GetStringHash(), name.GetString() );
    }

    template<class T>
    SharedPtr<T> Load( const char* name )
    {
        return Load<T>( UtfStringView( name ) );
    }

    /// See ResourcePlugin.
    void AddListener( ResourceManagerListener* listener, TypeHash type );
    void RemoveListener( ResourceManagerListener* listener, TypeHash type );

    void OnFilesAdded( VfsNames names, VfsRecords records ) override;
    void OnFilesModified( VfsNames names, VfsRecords records ) override;
    void OnFilesRemoved( VfsNames names ) override;

private:
    template<class T>
    SharedPtr<T> LoadAs( StringHash hash, UtfStringView name )
    {
        const SharedPtr<Resource> resource = LoadResource( hash, GetTypeHash<T>(), true );
        if ( !resource )
            Assert( Message(
                "ERROR: trying to load: ", GetTypeName<T>(), "='", name, "', but it does NOT exist!" ) );
        return resource && resource->IsLoaded() ? std::static_pointer_cast<T>( resource ) : nullptr;
    }

    SharedPtr<Resource> LoadOnce( IdString name, TypeHash type, UtfStringView typeName, bool isReported );

    SharedPtr<ResourceLoadWorker> GetWorker() const;
    Vector<ResourcePlugin*> GetPlugins() const;

    /// False when the type has a plug-in already.
    bool TryAddPlugin( UniquePtr<ResourcePlugin> plugin );

    /// Resources whose files have come or changed, by plug-in.
    using Changes = Vector<std::pair<ResourcePlugin*, Vector<StringHash>>>;

    /// Makes the plug-ins know their files among all that there are now.
    void FindFiles( const Vector<ResourcePlugin*>& plugins, Vfs& vfs );

    /// Starts the loading that their plug-ins ask for. It comes after all files are known, as they may need each other.
    void LoadKnown( const Changes& changes );

    /// Has those made anew that have been loaded before, then LoadKnown.
    void Refresh( const Changes& changes );

    static inline std::atomic<std::uint32_t> s_changeCount = 1;

    mutable std::shared_mutex m_mutex; ///< guards the plug-ins and the worker
    UnorderedMap<TypeHash, UniquePtr<ResourcePlugin>> m_plugins;
    SharedPtr<ResourceLoadWorker> m_worker;
    Vfs* m_vfs = nullptr;
    UniquePtr<OgreResourceGroup> m_renderGroup;
};

} // namespace Vorl
