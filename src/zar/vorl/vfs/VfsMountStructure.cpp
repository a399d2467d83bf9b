#include <vorl/vfs/VfsMountStructure.h>

#include <algorithm>
#include <mutex>
#include <ranges>

#include <vorl/report/Report.h>

namespace Vorl
{

namespace
{
/// Wherever in the path it stands.
bool IsBelow( UtfStringView path, const VfsMount& mount )
{
    return path.find( mount.path ) != UtfStringView::npos;
}
} // namespace

VfsArchive* VfsMountStructure::FindArchiveForPath( UtfStringView path ) const
{
    for ( const VfsMount& mount : std::views::reverse( m_mounts ) )
        if ( IsBelow( path, mount ) && mount.archive->Contains( path ) )
            return mount.archive.get();
    return nullptr;
}

const VfsFileMetaData* VfsMountStructure::FindServedRecord( UtfStringView path ) const
{
    VfsArchive* archive = FindArchiveForPath( path );
    const VfsFileMetaData* fileMetaData = archive ? archive->GetFileTable()->Find( path ) : nullptr;
    if ( archive )
        VORL_ASSERT( fileMetaData );
    return fileMetaData;
}

VfsReadResult VfsMountStructure::ReadNow(
    UtfStringView path, std::uint64_t offset, const VfsArchive::Destination& destination ) const
{
    const std::shared_lock lock( m_mutex );
    for ( const VfsMount& mount : std::views::reverse( m_mounts ) )
        if ( IsBelow( path, mount ) )
            if ( const VfsReadResult result = mount.archive->ReadNow( path, offset, destination );
                 result != cVfsNotFound )
                return result;
    return cVfsNotFound;
}

void VfsMountStructure::Mount( const Vector<VfsMount>& mounts )
{
    InOrder(
        [&]
        {
            for ( const VfsMount& mount : mounts )
            {
                {
                    const std::lock_guard lock( m_mutex );
                    m_mounts.push_back( mount );
                }
                mount.archive->Mounted( mount );
            }
            Rebuild();
            for ( const VfsMount& mount : mounts )
                mount.archive->AddListener( this );
        } );
}

void VfsMountStructure::Rebuild()
{
    const VfsDirView old = std::exchange( m_listing, {} );
    for ( const VfsMount& mount : std::views::reverse( m_mounts ) )
    {
        const VfsDirView& table = *mount.archive->GetFileTable();
        for ( std::size_t i = 0; i < table.GetSize(); ++i )
            m_listing.Insert( table.GetNames()[i], table.GetRecords()[i] );
    }

    VfsFileList added;
    VfsFileList modified;
    for ( std::size_t i = 0; i < m_listing.GetSize(); ++i )
    {
        const UtfString& name = m_listing.GetNames()[i];
        const VfsFileMetaData& record = m_listing.GetRecords()[i];
        const VfsFileMetaData* before = old.Find( name );
        if ( !before )
            added.Add( name, record );
        else if ( before->stamp != record.stamp )
            modified.Add( name, record );
    }
    m_listeners.Call( &VfsListener::OnBeginChanges );
    NotifyAdded( added );
    NotifyModified( modified );
    m_listeners.Call( &VfsListener::OnEndChanges );
}

void VfsMountStructure::InOrder( std::function<void()> change )
{
    m_changes.push_back( std::move( change ) );
    if ( m_changes.size() > 1 )
        return;
    for ( ; !m_changes.empty(); m_changes.pop_front() )
        m_changes.front()();
}

void VfsMountStructure::NotifyAdded( const VfsFileList& files )
{
    if ( !files.names.empty() )
        m_listeners.Call( &VfsListener::NotifyFilesAdded, files.names, files.records );
}

void VfsMountStructure::NotifyModified( const VfsFileList& files )
{
    if ( !files.names.empty() )
        m_listeners.Call( &VfsListener::NotifyFilesModified, files.names, files.records );
}

void VfsMountStructure::BeginChanges()
{
    InOrder( [this] { m_listeners.Call( &VfsListener::OnBeginChanges ); } );
}

void VfsMountStructure::EndChanges()
{
    InOrder( [this] { m_listeners.Call( &VfsListener::OnEndChanges ); } );
}

void VfsMountStructure::FilesAdded( VfsNames names, VfsRecords records )
{
    InOrder(
        [this, reported = VfsFileList( names, records )]
        {
            VfsFileList added;
            VfsFileList modified;
            for ( std::size_t i = 0; i < reported.names.size(); ++i )
            {
                const UtfString& name = reported.names[i];
                // Not the reported one where an archive that was mounted later hides the file.
                const VfsFileMetaData* served = FindServedRecord( name );
                const VfsFileMetaData record = served ? *served : reported.records[i];
                const VfsFileMetaData* listed = m_listing.Find( name );
                if ( !listed )
                {
                    if ( m_listing.Insert( name, record ) )
                        added.Add( name, record );
                }
                else if ( listed->stamp != record.stamp )
                {
                    m_listing.UpdateRecord( name, record );
                    modified.Add( name, record );
                }
            }
            NotifyAdded( added );
            NotifyModified( modified );
        } );
}

void VfsMountStructure::FilesTouched( VfsNames names, VfsRecords records )
{
    InOrder(
        [this, reported = VfsFileList( names, records )]
        {
            VfsFileList touched;
            for ( std::size_t i = 0; i < reported.names.size(); ++i )
                if ( const VfsFileMetaData* listed = m_listing.Find( reported.names[i] );
                     listed && listed->stamp == reported.records[i].stamp )
                    touched.Add( reported.names[i], reported.records[i] );
            NotifyModified( touched );
        } );
}

void VfsMountStructure::FilesRemoved( VfsNames names )
{
    InOrder(
        [this, reported = Vector<UtfString>( names.begin(), names.end() )]
        {
            Vector<UtfString> removed;
            VfsFileList modified;
            for ( const UtfString& name : reported )
            {
                // Another archive may still have a file of that name.
                if ( const VfsFileMetaData* served = FindServedRecord( name ) )
                {
                    m_listing.UpdateRecord( name, *served );
                    modified.Add( name, *served );
                }
                else if ( m_listing.Erase( name ) )
                    removed.push_back( name );
            }
            if ( !removed.empty() )
                m_listeners.Call( &VfsListener::NotifyFilesRemoved, removed );
            NotifyModified( modified );
        } );
}

} // namespace Vorl
