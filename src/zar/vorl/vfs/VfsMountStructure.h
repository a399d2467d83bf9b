#pragma once

#include <shared_mutex>

#include <vorl/base/Deque.h>
#include <vorl/base/ListenerList.h>
#include <vorl/vfs/VfsArchive.h>
#include <vorl/vfs/VfsDirView.h>
#include <vorl/vfs/VfsFileList.h>

namespace Vorl
{

/// What is mounted, the one listing of all files there, and who is told of its changes. The archive that was
/// mounted last wins where several have the same file. Everything but ReadNow belongs to the file system's
/// thread.
class VfsMountStructure final : public VfsArchiveListener
{
public:
    /// The archive that serves a path, or null.
    VfsArchive* FindArchiveForPath( UtfStringView path ) const;

    /// See VfsArchive::ReadNow. The read is still open when an archive in question cannot do that.
    VfsReadResult ReadNow(
        UtfStringView path, std::uint64_t offset, const VfsArchive::Destination& destination ) const;

    /// Adds the archives and tells the listeners what that has changed.
    void Mount( const Vector<VfsMount>& mounts );

    void AddListener( VfsListener* listener ) { m_listeners.Add( *listener ); }

    /// Removes the first such entry, if there is one.
    void RemoveListener( VfsListener* listener ) { m_listeners.Remove( *listener ); }

    /// Calls a function with every archive, the first mounted first.
    template<class Function>
    void VisitArchives( Function function ) const
    {
        for ( const VfsMount& mount : m_mounts )
            function( *mount.archive );
    }

    const VfsDirView& GetListing() const { return m_listing; }

    void BeginChanges() override;
    void FilesAdded( VfsNames names, VfsRecords records ) override;
    void FilesTouched( VfsNames names, VfsRecords records ) override;
    void FilesRemoved( VfsNames names ) override;
    void EndChanges() override;

private:
    /// Does one change after the other: what an archive reports while listeners hear of another change, and
    /// wait for a read, comes after that.
    void InOrder( std::function<void()> change );

    /// The record that the archive that serves a path has of it, or null.
    const VfsFileMetaData* FindServedRecord( UtfStringView path ) const;

    void Rebuild();
    void NotifyAdded( const VfsFileList& files );
    void NotifyModified( const VfsFileList& files );

    mutable std::shared_mutex m_mutex; ///< guards m_mounts against readers on other threads
    Vector<VfsMount> m_mounts;
    ListenerList<VfsListener> m_listeners;
    VfsDirView m_listing;
    Deque<std::function<void()>> m_changes; ///< the first one is under way
};

} // namespace Vorl
