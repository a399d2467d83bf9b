#pragma once

#include <utility>

#include <vorl/base/UnorderedMap.h>
#include <vorl/base/UtfString.h>
#include <vorl/base/Vector.h>

namespace Vorl
{

/// Notices changes of files in the folders that are added to it. Paths are the system's.
class FolderWatcher
{
public:
    FolderWatcher();
    ~FolderWatcher();

    FolderWatcher( FolderWatcher&& other ) noexcept;

    FolderWatcher& operator=( FolderWatcher&& other ) noexcept
    {
        std::swap( m_handle, other.m_handle );
        std::swap( m_folders, other.m_folders );
        return *this;
    }

    /// False when the system did not have what it takes.
    bool IsAlive() const { return m_handle != -1; }

    bool HasFolders() const { return !m_folders.empty(); }

    /// False, with the reason in errno, when the system does not tell of changes there.
    bool Add( UtfStringView folder );

    struct Changes
    {
        Vector<UtfString> files;      ///< written, moved or removed; a file may be named several times
        Vector<UtfString> newFolders; ///< which are not watched yet
        bool isLost = false; ///< folders have gone, or too much has happened: all have to be looked through
    };

    /// What has happened since the last call; does not wait.
    Changes Take();

private:
    int m_handle;
    UnorderedMap<int, UtfString> m_folders;
};

} // namespace Vorl
