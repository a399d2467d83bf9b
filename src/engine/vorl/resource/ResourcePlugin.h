#pragma once

#include <shared_mutex>

#include <vorl/base/UnorderedMap.h>
#include <vorl/base/Variant.h>
#include <vorl/resource/Resource.h>
#include <vorl/vfs/VfsListener.h>

namespace Vorl
{

class MemoryStream;
class ResourceLoadWorker;
class ResourceManager;
class ResourceManagerListener;
class Vfs;

/// How a plug-in wants its files treated: `ResourcePluginOf( { "sound" }, { .loadWhenKnown = true } )`.
struct ResourceOptions
{
    /// A file holds any number of resources under names of their own: it is read as soon as it is known and whenever
    /// it changes, and ResourcePlugin::ListResources tells them.
    bool severalInFile = false;

    /// Loading begins as soon as a file is known, for resources that are only looked up. Nobody waits for it.
    bool loadWhenKnown = false;
};

/// Knows all resources of one type, the files that hold them, and how they are loaded. There is one for each
/// type; most derive from ResourcePluginOf:
///
///     class TablePlugin final : public ResourcePluginOf<Table>
///     {
///     public:
///         TablePlugin() : ResourcePluginOf( { "csv" } ) {}
///
///     private:
///         bool Prepare( Table& table, MemoryStream& file ) override { return table.Parse( file ); }
///     };
///
///     static const bool s_filed = FileResourcePlugin<TablePlugin>();
///
/// Every file with one of the extensions is a resource. One without extensions has resources without files:
/// those that are added to it. Of several files that give one name, the one that came or changed last counts.
class ResourcePlugin
{
public:
    ResourcePlugin( TypeHash type, Vector<UtfString> extensions, ResourceOptions options = {} );
    virtual ~ResourcePlugin();

    ResourcePlugin( const ResourcePlugin& ) = delete;
    ResourcePlugin& operator=( const ResourcePlugin& ) = delete;

    TypeHash GetType() const { return m_type; }

    /// The resource of a name, loaded or not, or null.
    SharedPtr<Resource> Find( StringHash name ) const;

    /// Makes a resource known that needs no file; should a file of its name come, that counts. The name must be new.
    void Add( const SharedPtr<Resource>& resource );

    /// Has a name loaded that there is no resource of yet, when a file brings it. With `isReported` true the first
    /// time, so that its absence is told once.
    bool Await( StringHash name, bool isReported = false );

    /// Has a resource loaded that is not.
    void QueueLoad( const SharedPtr<Resource>& resource, ResourceLoadWorker& worker );

    /// Added twice, which is reported, a listener is told twice. Must not be called from a listener.
    void AddListener( ResourceManagerListener* listener );

    /// The listener is not called any more when this returns; it must not be called from one. A listener that is
    /// not there is reported.
    void RemoveListener( ResourceManagerListener* listener );

protected:
    /// A new resource that has not been loaded. Called from any thread.
    virtual SharedPtr<Resource> Create( UtfStringView name ) = 0;

    /// Fills a resource from what its file holds; the bytes may be moved away. False, or an exception, when
    /// that cannot be done. Called on a worker thread; it may load other resources and wait for them.
    virtual bool Prepare( Resource& resource, MemoryStream& file ) = 0;

    /// Empties a resource again whose loading has failed, so that it can be prepared anew.
    virtual void Unload( Resource& ) {}

    /// The name of the resource in a file: by default the file's path with "/" between the parts.
    virtual UtfString GetResourceName( UtfStringView path ) const;

    /// With `severalInFile`: the names of the resources in a file, for each of which Prepare gets the whole file.
    /// Nothing, or an exception, for a broken file: then all stays as it was. Called from any thread; it must not
    /// wait for resources.
    virtual Optional<Vector<UtfString>> ListResources( UtfStringView path, MemoryStream& file );

    /// The path of a resource's file, or nothing.
    UtfString FindFile( StringHash name ) const;

    /// Before it hears of any file, and when all loading has ended.
    virtual void OnStart( ResourceManager&, Vfs& ) {}

    virtual void OnShutdown() {}

    /// Files of any kind have come or changed, and the resources in them are being made anew. For resources that are
    /// made of further files.
    virtual void OnFilesChanged( VfsNames ) {}

    /// Lets go of all resources; for OnShutdown, where they must not outlive something else.
    void ForgetAll();

private:
    friend class ResourceLoadWorker;
    friend class ResourceManager;

    struct Entry
    {
        SharedPtr<Resource> resource;
        UtfString name;          ///< what the resource was created with
        Vector<UtfString> paths; ///< of the files that hold it; the last one counts
        bool wasAdded = false;
    };

    bool NeedsNoFile( StringHash name ) const;

    bool IsOwnFile( UtfStringView path ) const;

    /// A file is there, or has changed. Answers the resources that have other data now.
    Vector<StringHash> AddFile( const UtfString& path, Vfs& vfs );

    /// What has been loaded from the file stays. Answers the resources that go back to another file.
    Vector<StringHash> RemoveFile( const UtfString& path );

    /// The names that a file gives; nothing, after a report, when it cannot tell.
    Optional<Vector<UtfString>> ReadNames( const UtfString& path, Vfs& vfs );

    /// RemoveFile for those who have the lock.
    Vector<StringHash> ForgetFile( const UtfString& path );

    SharedPtr<Resource> CreateManaged( UtfStringView name );

    /// One that can take the place of a known resource.
    SharedPtr<Resource> CreateSuccessor( StringHash name );
    void Replace( const SharedPtr<Resource>& replacement );

    template<class Function>
    void VisitListeners( Function function )
    {
        const std::shared_lock lock( m_listenerMutex );
        for ( ResourceManagerListener* listener : m_resourceListenerVec )
            function( *listener );
    }

    const TypeHash m_type;
    const Vector<UtfString> m_extensions;
    const ResourceOptions m_options;

    mutable std::shared_mutex m_mapMutex; ///< guards the tables
    UnorderedMap<StringHash, Entry> m_resources;
    UnorderedMap<StringHash, Vector<StringHash>> m_files; ///< by path, the names that each gives
    UnorderedMap<StringHash, bool>
        m_awaited; ///< the names that there is nothing of yet; true for the reported ones

    std::shared_mutex m_listenerMutex; ///< shared while listeners are called
    Vector<ResourceManagerListener*> m_resourceListenerVec;
};

/// The plug-in of a class of resources that are made from their name.
template<class T>
class ResourcePluginOf : public ResourcePlugin
{
public:
    explicit ResourcePluginOf( Vector<UtfString> extensions = {}, ResourceOptions options = {} )
        : ResourcePlugin( GetTypeHash<T>(), std::move( extensions ), options )
    {
    }

protected:
    virtual bool Prepare( T& resource, MemoryStream& file ) = 0;

    virtual void Unload( T& ) {}

private:
    SharedPtr<Resource> Create( UtfStringView name ) override { return MakeShared<T>( name ); }

    bool Prepare( Resource& resource, MemoryStream& file ) final
    {
        return Prepare( static_cast<T&>( resource ), file );
    }

    void Unload( Resource& resource ) final { Unload( static_cast<T&>( resource ) ); }
};

using ResourcePluginFactory = UniquePtr<ResourcePlugin> ( * )();

/// Files a plug-in, while static objects are constructed, for the resource manager to have. Always true.
bool FileResourcePlugin( ResourcePluginFactory factory );

template<class Plugin>
bool FileResourcePlugin()
{
    return FileResourcePlugin( []() -> UniquePtr<ResourcePlugin> { return MakeUnique<Plugin>(); } );
}

} // namespace Vorl
