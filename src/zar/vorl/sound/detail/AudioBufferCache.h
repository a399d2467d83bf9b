#pragma once

#include <mutex>

#include <vorl/base/UnorderedMap.h>
#include <vorl/base/UtfString.h>
#include <vorl/memory/SharedPtr.h>

namespace Vorl
{

class AudioAbstract;
class AudioBuffer;
class AudioLoader;

/// The sounds that are decoded once for all their plays, and kept. Any thread may use it.
class AudioBufferCache
{
public:
    explicit AudioBufferCache( AudioAbstract& audio );

    SharedPtr<AudioBuffer> Find( UtfStringView file ) const;

    /// Decodes the file unless it is there. Null for one that cannot be opened.
    SharedPtr<AudioBuffer> CacheFile( UtfStringView file );

private:
    AudioAbstract& m_audio;
    AudioLoader& m_loader;      ///< its worker still comes here when the device has let go of it
    mutable std::mutex m_mutex; ///< not held while a file is decoded
    UnorderedMap<UtfString, SharedPtr<AudioBuffer>> m_buffers;
    std::uint64_t m_cachedBytes = 0;
};

} // namespace Vorl
