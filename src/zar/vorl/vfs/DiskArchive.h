#pragma once

#include <shared_mutex>

#include <vorl/vfs/FolderWatcher.h>
#include <vorl/vfs/VfsArchive.h>
#include <vorl/vfs/VfsDirView.h>

namespace Vorl
{

/// A folder of the disk with all that is below it. Its files are known by the path that it is mounted at and
/// their path in the folder. Files that are written, added and removed are noticed, and so is
/// another folder that takes the place of this one. A file with a "\" in its path is left out, with a warning, and
/// so is a symbolic link. "._wood.png", as other systems put it beside "wood.png" in archives, is left out in silence.
///
/// Nothing outside of the folder can be reached through it: only files that it has listed are opened, and
/// symbolic links are neither listed nor followed.
class DiskArchive final : public VfsArchive
{
public:
    explicit DiskArchive( UtfStringView folder );
    ~DiskArchive() override;

    void Mounted( const VfsMount& mount ) override;

    /// Reads before it returns.
    bool Read( UtfStringView path, ArrayView<char> buffer, std::uint64_t offset,
        const VfsReadCallback& callback ) override;
    VfsReadResult ReadNow(
        UtfStringView path, std::uint64_t offset, const Destination& destination ) override;
    bool Contains( UtfStringView path ) override;
    void Update() override;

    const VfsDirView* GetFileTable() override { return &m_files; }

private:
    struct Changes;

    /// Whether the folder's path leads elsewhere than to the folder that is open; either may be none.
    bool IsFolderReplaced() const;
    void OpenFolder();

    /// False for what another system has put beside a file, and, after a warning, for a path with the engine's
    /// separator: it would be taken for another one.
    bool CanBeListed( UtfStringView path ) const;

    /// Lists and watches a folder with all that is below it. False when the system lacked descriptors or memory for
    /// that.
    bool Walk( UtfString folder, FolderWatcher& watcher, VfsDirView& files ) const;

    /// Lists the whole folder anew. Nothing has changed when that fails, and the next update tries again.
    bool Scan( VfsDirView& files );
    void FindChanges( const Vector<UtfString>& files, Changes& changes ) const;
    void FindChanges( const VfsDirView& files, Changes& changes ) const;
    void FindNewFiles( const VfsDirView& files, Changes& changes ) const;

    const UtfString m_folder; ///< the system's path, ending in "/."
    int m_handle = -1;        ///< of the folder
    bool m_isMounted = false;
    bool m_needsScan = false;
    UtfString m_prefix; ///< what stands before a file's path in the folder
    FolderWatcher m_watcher;
    std::shared_mutex m_mutex; ///< guards m_handle and m_files against readers on other threads
    VfsDirView m_files;
};

} // namespace Vorl
