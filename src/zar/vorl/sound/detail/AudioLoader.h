#pragma once

#include <mutex>

#include <vorl/base/UnorderedMap.h>
#include <vorl/sound/detail/AudioLoaderJob.h>
#include <vorl/vfs/VfsListener.h>

namespace Vorl
{

class AudioLoaderWorker;
class RamStream;
class Vfs;

/// Sound's way to its files: it opens them by name, remembers what it has learnt of each until that changes, and has
/// its worker fill the buffers of streams. A file that cannot be read is told once, and refused in silence until it
/// changes. Any thread may call it, but for ProcessQueue.
class AudioLoader final : private VfsListener
{
public:
    /// Without a thread, jobs are carried out as they are pushed.
    AudioLoader( Vfs* vfs, bool threaded );
    ~AudioLoader() override;

    /// Null for a file that cannot be opened or holds no sound.
    SharedPtr<const AudioFileMetadata> GetMetadata( UtfStringView name );

    /// Null where GetMetadata is. `preload` keeps the whole file in memory.
    UniquePtr<AudioFile> OpenAudioFile( UtfStringView name, bool preload );

    /// A stream of the caller's own over the file's copy in memory, or null.
    SharedPtr<RamStream> GetRamStream( UtfStringView name );

    /// Whether GetMetadata can answer without reading the file. If not, the worker reads it: ask again later.
    bool Prepare( UtfStringView name );

    bool IsRefused( UtfStringView name );

    /// Notes that an open file delivers less than it should; one of which nothing is heard is refused from now on. True
    /// when that is news.
    bool NoteDamage( UtfStringView name, const AudioFile& file, bool isHeard );

    void PushJob( AudioLoaderJob job );

    /// Tells the sources of their finished jobs; on the main thread.
    void ProcessQueue();

private:
    struct KnownFile
    {
        SharedPtr<const RamStream> bytes;
        SharedPtr<AudioFileMetadata> metadata;
        std::uint32_t changes = 0;
        bool isAwaited = false; ///< the worker has been asked to read it
        bool isDamaged = false;
        bool isRefused = false;
    };

    KnownFile Find( const UtfString& path );

    /// Adds to what is known of a file. False when that has changed since `before` was found.
    template<class Addition>
    bool Learn( const UtfString& path, const KnownFile& before, Addition add );

    void Forget( VfsNames names );

    // One that is removed may be about to be written anew: until then, what is known and plays stays.
    void OnFilesAdded( VfsNames names, VfsRecords ) override { Forget( names ); }

    void OnFilesModified( VfsNames names, VfsRecords ) override { Forget( names ); }

    Vfs* m_vfs;
    std::mutex m_filesMutex; ///< never held while a file is read
    UnorderedMap<UtfString, KnownFile> m_files;
    UniquePtr<AudioLoaderWorker> m_worker; ///< the first to end
};

} // namespace Vorl
