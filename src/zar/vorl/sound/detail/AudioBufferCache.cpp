#include <vorl/sound/detail/AudioBufferCache.h>

#include <vorl/base/StringFormat.h>
#include <vorl/io/Path.h>
#include <vorl/sound/AudioAbstract.h>
#include <vorl/sound/detail/AudioLoader.h>
#include <vorl/sound/detail/SoundLog.h>

namespace Vorl
{

AudioBufferCache::AudioBufferCache( AudioAbstract& audio )
    : m_audio( audio )
    , m_loader( audio.GetLoader() )
{
}

SharedPtr<AudioBuffer> AudioBufferCache::Find( UtfStringView file ) const
{
    const UtfString path = ToNativePath( file );
    const std::lock_guard lock( m_mutex );
    const auto found = m_buffers.find( path );
    return found == m_buffers.end() ? nullptr : found->second;
}

SharedPtr<AudioBuffer> AudioBufferCache::CacheFile( UtfStringView file )
{
    SharedPtr<AudioBuffer> buffer = Find( file );
    if ( buffer )
        return buffer;
    const UniquePtr<AudioFile> sound = m_loader.OpenAudioFile( file, false );
    if ( !sound || sound->GetSize() < 1 )
    {
        SoundLog( "Error: Unable to open audio file: ", file );
        return nullptr;
    }
    buffer = m_audio.CreateBuffer( sound->GetFormat(), sound->GetSize(), sound.get() );
    if ( buffer->GetRoom() > 0 )
        SoundLog( "Warning: audio file is shorter than its header says: ", file );

    constexpr unsigned long long cKiB = 1024, cMiB = cKiB * cKiB;
    const std::lock_guard lock( m_mutex );
    const auto [entry, isNew] = m_buffers.emplace( ToNativePath( file ), buffer );
    if ( isNew )
    {
        m_cachedBytes += buffer->GetCapacity();
        SoundLog( "Audio: caching '", file,
            StringFormat( "' (%.1fMB, total: %lluMB)", double( buffer->GetCapacity() / cKiB ) / cKiB,
                ( m_cachedBytes + cMiB - 1 ) / cMiB ) );
    }
    else
        SoundLog( "Audio: warning: already cached: ", file );
    return entry->second;
}

} // namespace Vorl
