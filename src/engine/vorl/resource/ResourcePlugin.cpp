#include <vorl/resource/ResourcePlugin.h>

#include <algorithm>
#include <mutex>

#include <vorl/io/Path.h>
#include <vorl/report/Report.h>
#include <vorl/resource/ResourceLoadWorker.h>
#include <vorl/resource/ResourceManagerListener.h>

namespace Vorl
{

ResourcePlugin::ResourcePlugin( TypeHash type, Vector<UtfString> extensions )
    : m_type( type )
    , m_extensions( std::move( extensions ) )
{
}

ResourcePlugin::~ResourcePlugin() = default;

SharedPtr<Resource> ResourcePlugin::Find( StringHash name ) const
{
    const std::shared_lock lock( m_mapMutex );
    const auto found = m_resources.find( name );
    return found == m_resources.end() ? nullptr : found->second;
}

void ResourcePlugin::Add( const SharedPtr<Resource>& resource )
{
    bool isNew;
    {
        const std::lock_guard lock( m_mapMutex );
        isNew = m_resources.emplace( resource->m_key, resource ).second;
    }
    VORL_ASSERT( isNew );
}

void ResourcePlugin::QueueLoad( const SharedPtr<Resource>& resource, ResourceLoadWorker& worker )
{
    if ( m_extensions.empty() )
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

bool ResourcePlugin::IsOwnFile( UtfStringView path ) const
{
    return std::find( m_extensions.begin(), m_extensions.end(), GetExtension( path ) ) != m_extensions.end();
}

SharedPtr<Resource> ResourcePlugin::AddFile( const UtfString& path )
{
    const UtfString name = GetResourceName( path );
    const StringHash key( name );
    SharedPtr<Resource> known = Find( key );
    const SharedPtr<Resource> resource = known ? known : Create( name );
    const std::lock_guard lock( m_mapMutex );
    m_files[key] = path;
    m_resources.emplace( key, resource );
    return known;
}

void ResourcePlugin::RemoveFile( const UtfString& path )
{
    const StringHash key( GetResourceName( path ) );
    const std::lock_guard lock( m_mapMutex );
    // Another file may have given its name to the resource since.
    if ( const auto found = m_files.find( key ); found != m_files.end() && found->second == path )
        m_files.erase( found );
}

UtfString ResourcePlugin::FindFile( StringHash name ) const
{
    const std::shared_lock lock( m_mapMutex );
    const auto found = m_files.find( name );
    return found == m_files.end() ? UtfString() : found->second;
}

bool ResourcePlugin::Replace( const SharedPtr<Resource>& old, const SharedPtr<Resource>& replacement )
{
    const std::lock_guard lock( m_mapMutex );
    const auto found = m_resources.find( old->m_key );
    if ( found == m_resources.end() || found->second != old )
        return false;
    found->second = replacement;
    return true;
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
