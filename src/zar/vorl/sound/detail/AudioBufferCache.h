#pragma once

#include <mutex>

#include <vorl/base/UnorderedMap.h>
#include <vorl/base/UtfString.h>
#include <vorl/sound/detail/AudioFile.h>

namespace Vorl
{

class AudioAbstract;
class AudioBuffer;
class AudioLoader;

/// The sounds that are decoded once for all their plays, and kept until their files change. Any thread may use it.
class AudioBufferCache
{
public:
    struct Sound
    {
        bool IsCurrent() const { return buffer && !file->hasChanged; }

        SharedPtr<AudioBuffer> buffer; ///< null for a sound that is not there
        SharedPtr<const AudioFileMetadata> file;
    };

    explicit AudioBufferCache( AudioAbstract& audio );

    Sound Find( UtfStringView file ) const;

    /// Decodes the file unless it is there. Without a buffer for one that cannot be opened.
    Sound CacheFile( UtfStringView file );

private:
    AudioAbstract& m_audio;
    AudioLoader& m_loader;      ///< its worker still comes here when the device has let go of it
    mutable std::mutex m_mutex; ///< not held while a file is decoded
    UnorderedMap<UtfString, Sound> m_sounds;
    std::uint64_t m_cachedBytes = 0;
};

} // namespace Vorl
