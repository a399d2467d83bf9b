#pragma once

#include <mutex>

#include <vorl/base/Map.h>
#include <vorl/sound/detail/AudioLoaderJob.h>

namespace Vorl
{

class AudioLoaderWorker;
class RamStream;
class Vfs;

/// Sound's way to its files: it opens them by name, remembers what it has learnt of them, and has its worker fill
/// the buffers of streams. Any thread may call it, but for ProcessQueue.
class AudioLoader
{
public:
    /// Without a thread, jobs are carried out as they are pushed.
    AudioLoader( Vfs* vfs, bool threaded );
    ~AudioLoader();

    /// Null for a file that cannot be opened or holds no sound.
    SharedPtr<const AudioFileMetadata> GetMetadata( UtfStringView name );

    /// Null, with a line in the log, for a file that cannot be opened. `preload` keeps the whole file in memory.
    UniquePtr<AudioFile> OpenAudioFile( UtfStringView name, bool preload );

    /// A stream of the caller's own over the file's copy in memory, or null.
    SharedPtr<RamStream> GetRamStream( UtfStringView name );

    void PushJob( AudioLoaderJob job );

    /// Tells the sources of their finished jobs; on the main thread.
    void ProcessQueue();

private:
    template<class Value>
    using Cache = Map<UtfString, SharedPtr<Value>>;

    template<class Value>
    SharedPtr<Value> Find( const Cache<Value>& cache, const UtfString& path );

    template<class Value>
    void Store( Cache<Value>& cache, const UtfString& path, SharedPtr<Value> value );

    Vfs* m_vfs;
    std::mutex m_cacheMutex; ///< never held while a file is read
    Cache<const RamStream> m_preloaded;
    Cache<AudioFileMetadata> m_metadata;
    UniquePtr<AudioLoaderWorker> m_worker; ///< the first to end
};

} // namespace Vorl
