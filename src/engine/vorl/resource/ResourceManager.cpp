#include <vorl/resource/ResourceManager.h>

#include <mutex>

#include <vorl/base/SingletonFactory.h>
#include <vorl/ogre/OgreResourceGroup.h>
#include <vorl/report/Message.h>
#include <vorl/report/Report.h>
#include <vorl/resource/ResourceLoadWorker.h>
#include <vorl/resource/ResourcePlugin.h>
#include <vorl/vfs/Vfs.h>

namespace Vorl
{

namespace
{
struct FiledPlugins : Vector<ResourcePluginFactory>
{
};
} // namespace

bool FileResourcePlugin( ResourcePluginFactory factory )
{
    GetSingleton<FiledPlugins>()->push_back( factory );
    return true;
}

ResourceManager* ResourceManager::Instance()
{
    return GetSingleton<ResourceManager>();
}

ResourceManager::ResourceManager() = default;

ResourceManager::~ResourceManager()
{
    Shutdown();
}

void ResourceManager::Initialize( Vfs* vfs )
{
    VORL_ASSERT( !GetWorker() );
    if ( GetWorker() )
        return;
    for ( const ResourcePluginFactory factory : *GetSingleton<FiledPlugins>() )
        TryAddPlugin( factory() );
    {
        const std::lock_guard lock( m_mutex );
        m_vfs = vfs;
        m_worker = MakeShared<ResourceLoadWorker>( *this, vfs );
    }
    if ( OgreResourceGroup::IsPossible() )
        m_renderGroup = MakeUnique<OgreResourceGroup>( vfs );
    for ( ResourcePlugin* plugin : GetPlugins() )
        plugin->OnStart( *this, *vfs );
    vfs->AddAndWait( VfsAddListenerRequest{ this } );
    FindFiles( GetPlugins(), *vfs );
}

void ResourceManager::Shutdown()
{
    const SharedPtr<ResourceLoadWorker> worker = GetWorker();
    if ( !worker )
        return;
    m_vfs->AddAndWait( VfsRemoveListenerRequest{ this } );
    worker->Stop();
    for ( ResourcePlugin* plugin : GetPlugins() )
        plugin->OnShutdown();
    m_renderGroup.reset();
    const std::lock_guard lock( m_mutex );
    m_worker = nullptr;
    m_vfs = nullptr;
}

void ResourceManager::Clear()
{
    Shutdown();
    decltype( m_plugins ) plugins; // they end after the lock
    const std::lock_guard lock( m_mutex );
    plugins.swap( m_plugins );
}

void ResourceManager::AddPlugin( UniquePtr<ResourcePlugin> plugin )
{
    const bool isNew = TryAddPlugin( std::move( plugin ) );
    VORL_ASSERT( isNew );
}

bool ResourceManager::TryAddPlugin( UniquePtr<ResourcePlugin> plugin )
{
    ResourcePlugin& added = *plugin;
    Vfs* vfs;
    {
        const std::lock_guard lock( m_mutex );
        if ( !m_plugins.emplace( added.GetType(), std::move( plugin ) ).second )
            return false;
        vfs = m_vfs;
    }
    if ( vfs )
    {
        added.OnStart( *this, *vfs );
        FindFiles( { &added }, *vfs );
    }
    return true;
}

void ResourceManager::FindFiles( const Vector<ResourcePlugin*>& plugins, Vfs& vfs )
{
    Changes changes;
    // Until the listing stays the same: what changes meanwhile may have been told before its turn came here.
    SharedPtr<const VfsDirView> last = MakeShared<VfsDirView>();
    for ( SharedPtr<const VfsDirView> files; ( files = vfs.GetDirectoryStructure() ) != last; last = files )
        for ( ResourcePlugin* plugin : plugins )
        {
            for ( const UtfString& name : files->GetNames() )
                if ( plugin->IsOwnFile( name ) )
                    if ( const VfsFileMetaData* seen = last->Find( name );
                         !seen || *seen != *files->Find( name ) )
                        changes.emplace_back( plugin, plugin->AddFile( name, vfs ) );
            for ( const UtfString& name : last->GetNames() )
                if ( plugin->IsOwnFile( name ) && !files->Find( name ) )
                    plugin->RemoveFile( name );
        }
    ResourceLoadWorker::NoteArrival();
    LoadKnown( changes );
}

void ResourceManager::LoadKnown( const Changes& changes )
{
    const SharedPtr<ResourceLoadWorker> worker = GetWorker();
    for ( const auto& [plugin, names] : changes )
        for ( const StringHash name : names )
            if ( const SharedPtr<Resource> resource = plugin->Find( name );
                 worker && ( resource->HasBeenMissed() || plugin->m_options.loadWhenKnown ) &&
                 resource->GetState() == ResourceState::Unloaded )
                plugin->QueueLoad( resource, *worker );
    NoteChange();
}

void ResourceManager::Refresh( const Changes& changes )
{
    if ( const SharedPtr<ResourceLoadWorker> worker = GetWorker() )
        for ( const auto& [plugin, names] : changes )
            for ( const StringHash name : names )
                worker->Reload( name, plugin );
    LoadKnown( changes );
}

SharedPtr<ResourceLoadWorker> ResourceManager::GetWorker() const
{
    const std::shared_lock lock( m_mutex );
    return m_worker;
}

Vector<ResourcePlugin*> ResourceManager::GetPlugins() const
{
    const std::shared_lock lock( m_mutex );
    Vector<ResourcePlugin*> plugins;
    for ( const auto& [type, plugin] : m_plugins )
        plugins.push_back( plugin.get() );
    return plugins;
}

ResourcePlugin* ResourceManager::GetPlugin( TypeHash type )
{
    const auto find = [&]() -> ResourcePlugin*
    {
        const std::shared_lock lock( m_mutex );
        const auto found = m_plugins.find( type );
        return found != m_plugins.end() ? found->second.get() : nullptr;
    };
    if ( ResourcePlugin* const plugin = find() )
        return plugin;
    // Who listens may come before the files do.
    if ( !GetWorker() )
        for ( const ResourcePluginFactory factory : *GetSingleton<FiledPlugins>() )
            TryAddPlugin( factory() );
    if ( ResourcePlugin* const plugin = find() )
        return plugin;
    Assert( Message( "Unable to get plugin for ResourceType=", std::uint32_t( type ) ) );
    return nullptr;
}

SharedPtr<Resource> ResourceManager::FindResource( StringHash name, TypeHash type )
{
    const ResourcePlugin* plugin = GetPlugin( type );
    return plugin ? plugin->Find( name ) : nullptr;
}

SharedPtr<Resource> ResourceManager::LoadResource( StringHash name, TypeHash type, bool wait )
{
    ResourcePlugin* plugin = GetPlugin( type );
    SharedPtr<Resource> resource = plugin ? plugin->Find( name ) : nullptr;
    if ( plugin && !resource )
    {
        plugin->Await( name );
        resource = plugin->Find( name ); // its file may have come before that
    }
    if ( !resource || resource->IsLoaded() )
        return resource;
    const SharedPtr<ResourceLoadWorker> worker = GetWorker();
    VORL_ASSERT( worker );
    if ( worker )
    {
        plugin->QueueLoad( resource, *worker );
        if ( wait )
            worker->Wait( resource );
    }
    return resource;
}

SharedPtr<Resource> ResourceManager::LoadOnce(
    IdString name, TypeHash type, UtfStringView typeName, bool isReported )
{
    ResourcePlugin* plugin = name.IsEmpty() ? nullptr : GetPlugin( type );
    SharedPtr<Resource> resource = plugin ? plugin->Find( name.GetStringHash() ) : nullptr;
    if ( resource && !resource->IsLoaded() && resource->GetState() != ResourceState::Failed )
        resource = LoadResource( name.GetStringHash(), type, true );
    if ( plugin && !resource && plugin->Await( name.GetStringHash(), isReported ) )
        Assert( Message(
            "ERROR: trying to load: ", typeName, "='", name.GetString(), "', but it does NOT exist!" ) );
    return resource && resource->IsLoaded() ? resource : nullptr;
}

SharedPtr<Resource> ResourceManager::LoadLatest( StringHash name, TypeHash type )
{
    const SharedPtr<ResourceLoadWorker> worker = GetWorker();
    if ( const SharedPtr<Resource> known = FindResource( name, type );
         worker && known && worker->IsBroken( *known ) )
        return known;
    const SharedPtr<Resource> resource = LoadResource( name, type, true );
    if ( worker && resource )
        worker->WaitForSuccessor( *resource );
    return resource ? FindResource( name, type ) : nullptr;
}

void ResourceManager::Reload( StringHash name, TypeHash type )
{
    ResourcePlugin* plugin = GetPlugin( type );
    if ( const SharedPtr<ResourceLoadWorker> worker = GetWorker(); worker && plugin )
        worker->Reload( name, plugin );
}

void ResourceManager::AddListener( ResourceManagerListener* listener, TypeHash type )
{
    if ( ResourcePlugin* plugin = GetPlugin( type ) )
        plugin->AddListener( listener );
}

void ResourceManager::RemoveListener( ResourceManagerListener* listener, TypeHash type )
{
    if ( ResourcePlugin* plugin = GetPlugin( type ) )
        plugin->RemoveListener( listener );
}

void ResourceManager::OnFilesAdded( VfsNames names, VfsRecords )
{
    Changes changes;
    for ( ResourcePlugin* plugin : GetPlugins() )
        for ( const UtfString& name : names )
            if ( plugin->IsOwnFile( name ) )
                changes.emplace_back( plugin, plugin->AddFile( name, *m_vfs ) );
    ResourceLoadWorker::NoteArrival();
    Refresh( changes );
    for ( ResourcePlugin* plugin : GetPlugins() )
        plugin->OnFilesChanged( names );
}

void ResourceManager::OnFilesModified( VfsNames names, VfsRecords records )
{
    OnFilesAdded( names, records );
}

void ResourceManager::OnFilesRemoved( VfsNames names )
{
    Changes changes;
    for ( ResourcePlugin* plugin : GetPlugins() )
        for ( const UtfString& name : names )
            if ( plugin->IsOwnFile( name ) )
                changes.emplace_back( plugin, plugin->RemoveFile( name ) );
    Refresh( changes );
}

} // namespace Vorl
