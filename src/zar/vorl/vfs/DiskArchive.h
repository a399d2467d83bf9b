#pragma once

#include <shared_mutex>

#include <vorl/vfs/FolderWatcher.h>
#include <vorl/vfs/VfsArchive.h>
#include <vorl/vfs/VfsDirView.h>

namespace Vorl
{

/// A folder of the disk with all that is below it. Its files are known by the path that it is mounted at and
/// their path in the folder. Files that are written, added and removed are noticed.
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

    /// Lists the folder anew, and watches what is there.
    VfsDirView Scan();
    void FindChanges( const Vector<UtfString>& files, Changes& changes ) const;
    void FindChanges( const VfsDirView& files, Changes& changes ) const;

    const UtfString m_folder; ///< the system's path, ending in "/."
    int m_handle = -1;        ///< of the folder
    UtfString m_prefix;       ///< what stands before a file's path in the folder
    FolderWatcher m_watcher;
    std::shared_mutex m_mutex; ///< guards m_files against readers on other threads
    VfsDirView m_files;
};

} // namespace Vorl
