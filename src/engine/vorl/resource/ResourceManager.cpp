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
    vfs->AddAndWait( VfsAddListenerRequest{ this } );
    for ( ResourcePlugin* plugin : GetPlugins() )
        FindFiles( *plugin, *vfs );
    if ( OgreResourceGroup::IsPossible() )
        m_renderGroup = MakeUnique<OgreResourceGroup>( vfs );
}

void ResourceManager::Shutdown()
{
    const SharedPtr<ResourceLoadWorker> worker = GetWorker();
    if ( !worker )
        return;
    m_vfs->AddAndWait( VfsRemoveListenerRequest{ this } );
    worker->Stop();
    m_renderGroup.reset();
    const std::lock_guard lock( m_mutex );
    m_worker = nullptr;
    m_vfs = nullptr;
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
        FindFiles( added, *vfs );
    return true;
}

void ResourceManager::FindFiles( ResourcePlugin& plugin, const Vfs& vfs )
{
    // Until the listing stays the same: what changes meanwhile may have been told before its turn came here.
    SharedPtr<const VfsDirView> last;
    for ( SharedPtr<const VfsDirView> files = vfs.GetDirectoryStructure(); files != last;
          files = vfs.GetDirectoryStructure() )
    {
        for ( const UtfString& name : files->GetNames() )
            if ( plugin.IsOwnFile( name ) )
                plugin.AddFile( name );
        if ( last )
            for ( const UtfString& name : last->GetNames() )
                if ( plugin.IsOwnFile( name ) && !files->Find( name ) )
                    plugin.RemoveFile( name );
        last = files;
    }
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
    {
        const std::shared_lock lock( m_mutex );
        if ( const auto found = m_plugins.find( type ); found != m_plugins.end() )
            return found->second.get();
    }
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
    const SharedPtr<ResourceLoadWorker> worker = GetWorker();
    for ( ResourcePlugin* plugin : GetPlugins() )
        for ( const UtfString& name : names )
            if ( plugin->IsOwnFile( name ) )
                if ( const SharedPtr<Resource> known = plugin->AddFile( name ); known && worker )
                    worker->Reload( known, plugin );
}

void ResourceManager::OnFilesModified( VfsNames names, VfsRecords records )
{
    OnFilesAdded( names, records );
}

void ResourceManager::OnFilesRemoved( VfsNames names )
{
    for ( ResourcePlugin* plugin : GetPlugins() )
        for ( const UtfString& name : names )
            if ( plugin->IsOwnFile( name ) )
                plugin->RemoveFile( name );
}

} // namespace Vorl
