#include <vorl/resource/ResourcePlugin.h>

#include <algorithm>
#include <cctype>
#include <mutex>

#include <vorl/io/MemoryStream.h>
#include <vorl/io/Path.h>
#include <vorl/report/ReadingScope.h>
#include <vorl/report/Report.h>
#include <vorl/resource/ResourceLoadWorker.h>
#include <vorl/resource/ResourceManager.h>
#include <vorl/resource/ResourceManagerListener.h>
#include <vorl/vfs/Vfs.h>

namespace Vorl
{

ResourcePlugin::ResourcePlugin( TypeHash type, Vector<UtfString> extensions, ResourceOptions options )
    : m_type( type )
    , m_extensions( std::move( extensions ) )
    , m_options( options )
{
}

ResourcePlugin::~ResourcePlugin() = default;

SharedPtr<Resource> ResourcePlugin::Find( StringHash name ) const
{
    const std::shared_lock lock( m_mapMutex );
    const auto found = m_resources.find( name );
    return found == m_resources.end() ? nullptr : found->second.resource;
}

void ResourcePlugin::Add( const SharedPtr<Resource>& resource )
{
    resource->m_isManaged = true;
    bool isNew;
    {
        const std::lock_guard lock( m_mapMutex );
        isNew =
            m_resources.emplace( resource->m_key, Entry{ resource, resource->GetName(), {}, true } ).second;
    }
    VORL_ASSERT( isNew );
    ResourceLoadWorker::NoteArrival();
    ResourceManager::NoteChange();
}

bool ResourcePlugin::Await( StringHash name, bool isReported )
{
    const std::lock_guard lock( m_mapMutex );
    bool& hasBeenReported = m_awaited[name];
    return isReported && !std::exchange( hasBeenReported, true );
}

void ResourcePlugin::QueueLoad( const SharedPtr<Resource>& resource, ResourceLoadWorker& worker )
{
    if ( m_extensions.empty() || NeedsNoFile( resource->m_key ) )
        worker.Prepare( resource, this );
    else
        worker.PrepareFile( resource, this, FindFile( resource->m_key ) );
}

UtfString ResourcePlugin::GetResourceName( UtfStringView path ) const
{
    UtfString name( path );
    std::replace( name.data(), name.data() + name.size(), '\\', '/' );
    return name;
}

Optional<Vector<UtfString>> ResourcePlugin::ListResources( UtfStringView path, MemoryStream& )
{
    return Vector<UtfString>{ GetResourceName( path ) };
}

bool ResourcePlugin::IsOwnFile( UtfStringView path ) const
{
    const auto isSame = []( char first, char second )
    { return std::tolower( first ) == std::tolower( second ); };
    return std::ranges::any_of( m_extensions, [&, extension = GetExtension( path )]( const UtfString& known )
        { return std::ranges::equal( known, extension, isSame ); } );
}

Optional<Vector<UtfString>> ResourcePlugin::ReadNames( const UtfString& path, Vfs& vfs )
{
    if ( !m_options.severalInFile )
        return Vector<UtfString>{ GetResourceName( path ) };
    const auto fail = [&]( const auto&... reason )
    {
        Assert( Message( "ERROR: can NOT list the resources of '", path.View(), "' because ", reason... ) );
        return std::nullopt;
    };
    MemoryStream file;
    if ( vfs.RequestAndWait( path, &file ).error != VfsError::None )
        return fail( "it cannot be read!" );
    const ReadingScope scope( ToSystemPath( path ).View() );
    try
    {
        if ( Optional<Vector<UtfString>> names = ListResources( path, file ) )
            return names;
        return fail( "its data is broken!" );
    }
    catch ( const std::exception& exception )
    {
        return fail( "its data is broken: ", exception.what() );
    }
    catch ( ... )
    {
        return fail( "its data is broken!" );
    }
}

Vector<StringHash> ResourcePlugin::AddFile( const UtfString& path, Vfs& vfs )
{
    const Optional<Vector<UtfString>> names = ReadNames( path, vfs );
    if ( !names )
        return {};
    // Create is the plug-in's code, which runs without the lock.
    Vector<Entry> created;
    for ( const UtfString& name : *names )
        if ( !Find( StringHash( name ) ) )
            created.push_back( { CreateManaged( name ), name } );

    // Under one lock with their paths: whoever finds a resource can load it.
    std::unique_lock lock( m_mapMutex );
    for ( Entry& entry : created )
    {
        const StringHash key( entry.name );
        entry.resource->m_hasBeenMissed = m_awaited.erase( key ) != 0;
        m_resources.try_emplace( key, std::move( entry ) );
    }
    Vector<std::pair<UtfString, UtfString>> clashes; // names of one hash
    Vector<std::pair<UtfString, UtfString>> hidden;  // names, and the files that gave them before
    Vector<StringHash> changed = ForgetFile( path );
    Vector<StringHash>& given = m_files[StringHash( path )];
    for ( const UtfString& name : *names )
    {
        const StringHash key( name );
        Entry& entry = m_resources[key];
        if ( entry.name != name )
        {
            clashes.push_back( { name, entry.name } );
            continue;
        }
        Vector<UtfString>& paths = entry.paths;
        if ( !paths.empty() && paths.back() == path )
            continue; // named twice
        if ( !paths.empty() )
            hidden.push_back( { name, paths.back() } );
        paths.push_back( path );
        given.push_back( key );
        if ( paths.size() == 1 || std::ranges::find( changed, key ) == changed.end() )
            changed.push_back( key );
    }
    lock.unlock();
    for ( const auto& [name, other] : clashes )
        Assert( Message( "ERROR: `", name.View(), "` in '", path.View(),
            "' is left out: it has the hash of `", other.View(), "`. Give one of them another name" ) );
    for ( const auto& [name, other] : hidden )
        LogWithLocation( Message(
            "Two files give `", name.View(), "`: '", path.View(), "' counts, not '", other.View(), "'" ) );
    return changed;
}

Vector<StringHash> ResourcePlugin::RemoveFile( const UtfString& path )
{
    const std::lock_guard lock( m_mapMutex );
    return ForgetFile( path );
}

Vector<StringHash> ResourcePlugin::ForgetFile( const UtfString& path )
{
    Vector<StringHash> changed;
    const auto file = m_files.find( StringHash( path ) );
    if ( file == m_files.end() )
        return changed;
    for ( const StringHash key : file->second )
    {
        Vector<UtfString>& paths = m_resources[key].paths;
        if ( paths.size() > 1 && paths.back() == path )
            changed.push_back( key );
        paths.erase( std::remove( paths.begin(), paths.end(), path ), paths.end() );
    }
    m_files.erase( file );
    return changed;
}

UtfString ResourcePlugin::FindFile( StringHash name ) const
{
    const std::shared_lock lock( m_mapMutex );
    const auto found = m_resources.find( name );
    return found == m_resources.end() || found->second.paths.empty() ? UtfString()
                                                                     : found->second.paths.back();
}

bool ResourcePlugin::NeedsNoFile( StringHash name ) const
{
    const std::shared_lock lock( m_mapMutex );
    const auto found = m_resources.find( name );
    return found != m_resources.end() && found->second.wasAdded && found->second.paths.empty();
}

void ResourcePlugin::ForgetAll()
{
    decltype( m_resources ) resources; // they go after the lock
    const std::lock_guard lock( m_mapMutex );
    resources.swap( m_resources );
    m_files.clear();
}

SharedPtr<Resource> ResourcePlugin::CreateManaged( UtfStringView name )
{
    SharedPtr<Resource> resource = Create( name );
    resource->m_isManaged = true;
    return resource;
}

SharedPtr<Resource> ResourcePlugin::CreateSuccessor( StringHash name )
{
    std::shared_lock lock( m_mapMutex );
    const UtfString text = m_resources.find( name )->second.name;
    lock.unlock();
    return CreateManaged( text );
}

void ResourcePlugin::Replace( const SharedPtr<Resource>& replacement )
{
    const std::lock_guard lock( m_mapMutex );
    m_resources[replacement->m_key].resource = replacement;
}

void ResourcePlugin::AddListener( ResourceManagerListener* listener )
{
    bool isNew;
    {
        const std::lock_guard lock( m_listenerMutex );
        isNew = std::find( m_resourceListenerVec.begin(), m_resourceListenerVec.end(), listener ) ==
                m_resourceListenerVec.end();
        m_resourceListenerVec.push_back( listener );
    }
    if ( !isNew )
        Assert( "std::find( m_resourceListenerVec.begin(), m_resourceListenerVec.end(), listener ) == "
                "m_resourceListenerVec.end()" );
}

void ResourcePlugin::RemoveListener( ResourceManagerListener* listener )
{
    bool isThere;
    {
        const std::lock_guard lock( m_listenerMutex );
        const auto it = std::find( m_resourceListenerVec.begin(), m_resourceListenerVec.end(), listener );
        isThere = it != m_resourceListenerVec.end();
        if ( isThere )
            m_resourceListenerVec.erase( it );
    }
    if ( !isThere )
        Assert( "it != m_resourceListenerVec.end()" );
}

} // namespace Vorl
