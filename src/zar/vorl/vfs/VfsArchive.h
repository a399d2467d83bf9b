#pragma once

#include <vorl/base/ArrayView.h>
#include <vorl/base/ListenerList.h>
#include <vorl/base/UtfString.h>
#include <vorl/base/Vector.h>
#include <vorl/memory/SharedPtr.h>
#include <vorl/vfs/VfsListener.h>
#include <vorl/vfs/VfsResult.h>

namespace Vorl
{

class VfsArchive;
class VfsDirView;

/// An archive and the path that it is mounted at.
struct VfsMount
{
    UtfString path;
    SharedPtr<VfsArchive> archive;
};

/// Is told by an archive what has changed in it, on the file system's thread. The archive's file table has
/// changed before.
class VfsArchiveListener
{
public:
    virtual void BeginChanges() = 0;
    /// New files, and those with another stamp than before.
    virtual void FilesAdded( VfsNames names, VfsRecords records ) = 0;
    /// Files that were written without getting another stamp.
    virtual void FilesTouched( VfsNames names, VfsRecords records ) = 0;
    virtual void FilesRemoved( VfsNames names ) = 0;
    virtual void EndChanges() = 0;

protected:
    ~VfsArchiveListener() = default;
};

/// Files that can be mounted in the file system: a folder of the disk, a packed file. The paths of its files
/// are whole: they begin with the path at which it is mounted. Everything but ReadNow is called on the file
/// system's thread.
class VfsArchive
{
public:
    virtual ~VfsArchive() = default;

    virtual void Mounted( const VfsMount& mount ) = 0;

    /// Takes a read, and calls the function when it is done, from any thread. False when there is no room for
    /// it now: it is offered again later.
    virtual bool Read( UtfStringView path, ArrayView<char> buffer, std::uint64_t offset,
        const VfsReadCallback& callback ) = 0;

    /// Finds the place for so many bytes, which is what the file has from the offset on.
    using Destination = std::function<ArrayView<char>( std::uint64_t available )>;

    /// Reads at once on the calling thread, which may be any, for somebody who would only wait. An archive that
    /// cannot do this answers that the read is still open, and gets it through Read.
    virtual VfsReadResult ReadNow( UtfStringView, std::uint64_t, const Destination& ) { return {}; }

    virtual bool Contains( UtfStringView path ) = 0;

    /// Called again and again, and also while a listener waits for a read.
    virtual void Update() {}

    virtual const VfsDirView* GetFileTable() = 0;

    void AddListener( VfsArchiveListener* listener ) { m_listeners.Add( *listener ); }

protected:
    ListenerList<VfsArchiveListener> m_listeners;
};

} // namespace Vorl
