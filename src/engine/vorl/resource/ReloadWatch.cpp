#include <vorl/resource/ReloadWatch.h>

#include <algorithm>

#include <vorl/io/MemoryStream.h>
#include <vorl/resource/ResourceManager.h>
#include <vorl/vfs/Vfs.h>

namespace Vorl
{

std::optional<std::string> ReadWholeFile( Vfs& vfs, const std::string& path )
{
    MemoryStream file;
    if ( !vfs.GetDirectoryStructure()->Find( path ) ||
         vfs.RequestAndWait( path, &file ).error != VfsError::None )
        return std::nullopt;
    return std::string( file.GetData(), std::size_t( file.GetSize() ) );
}

void ReloadWatch::Start( ResourceManager& manager, Vfs& vfs, Vector<TypeHash> partTypes )
{
    m_manager = &manager;
    m_vfs = &vfs;
    m_partTypes = std::move( partTypes );
    for ( const TypeHash type : m_partTypes )
        manager.AddListener( this, type );
}

void ReloadWatch::Stop()
{
    for ( const TypeHash type : std::exchange( m_partTypes, {} ) )
        m_manager->RemoveListener( this, type );
    m_parts.clear();
    m_users.clear();
}

ReloadWatch::Part ReloadWatch::ToPart( UtfStringView name )
{
    std::string path( name );
    std::ranges::replace( path, '\\', '/' );
    return StringHash::CalcHash( path );
}

void ReloadWatch::Forget( const Resource& user )
{
    const StringHash name = user.GetNameId().GetStringHash();
    const std::lock_guard lock( m_mutex );
    for ( const Part part : std::exchange( m_parts[name], {} ) )
        if ( m_users[part].erase( name ); m_users[part].empty() )
            m_users.erase( part );
}

void ReloadWatch::Add( const Resource& user, Part part )
{
    const StringHash name = user.GetNameId().GetStringHash();
    const std::lock_guard lock( m_mutex );
    if ( m_users[part].insert( name ).second )
        m_parts[name].push_back( part );
}

void ReloadWatch::Watch( const Resource& user, UtfStringView name )
{
    Add( user, ToPart( name ) );
}

std::optional<std::string> ReloadWatch::ReadFile( const Resource& user, const std::string& path )
{
    Watch( user, path );
    return ReadWholeFile( *m_vfs, path );
}

SharedPtr<Resource> ReloadWatch::Load( const Resource& user, UtfStringView name, TypeHash type )
{
    const auto ifLoaded = []( const SharedPtr<Resource>& resource )
    { return resource && resource->IsLoaded() ? resource : nullptr; };
    // What changes between loading and watching would not be heard of.
    for ( ;; )
    {
        const SharedPtr<Resource> part = ifLoaded( m_manager->LoadLatest( name, type ) );
        Add( user, part ? Part( part.get() ) : ToPart( name ) );
        if ( part == ifLoaded( m_manager->FindResource( name, type ) ) )
            return part;
    }
}

void ReloadWatch::ReloadUsers( Part part )
{
    std::unique_lock lock( m_mutex );
    const auto found = m_users.find( part );
    if ( found == m_users.end() )
        return;
    const UnorderedSet<StringHash> users = found->second;
    lock.unlock();
    for ( const StringHash user : users )
        m_manager->Reload( user, m_userType );
}

void ReloadWatch::OnChanged( UtfStringView name )
{
    ReloadUsers( ToPart( name ) );
}

void ReloadWatch::OnFilesChanged( VfsNames paths )
{
    for ( const UtfString& path : paths )
        OnChanged( path );
}

void ReloadWatch::OnResourceLoaded( const SharedPtr<Resource>& resource )
{
    OnChanged( resource->GetName() );
    if ( resource->HasBeenMissed() )
        ReloadUsers( Part( resource.get() ) );
}

void ReloadWatch::OnResourceReplaced( const SharedPtr<Resource>& former, const SharedPtr<Resource>& )
{
    ReloadUsers( Part( former.get() ) );
}

} // namespace Vorl
