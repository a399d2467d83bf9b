#pragma once

#include <chrono>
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
        std::swap( m_error, other.m_error );
        std::swap( m_folders, other.m_folders );
        std::swap( m_created, other.m_created );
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
    /// A file that has a name, but has not been closed since.
    struct Created
    {
        std::chrono::steady_clock::time_point since; ///< it was last seen to change
        std::int64_t changed = 0;                    ///< its own time of that
    };

    void TakeFinished( Vector<UtfString>& files );

    int m_handle;
    int m_error; ///< why it is not alive
    UnorderedMap<int, UtfString> m_folders;
    UnorderedMap<UtfString, Created> m_created;
};

} // namespace Vorl
