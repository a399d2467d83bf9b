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

AudioBufferCache::Sound AudioBufferCache::Find( UtfStringView file ) const
{
    const UtfString path = ToNativePath( file );
    const std::lock_guard lock( m_mutex );
    const auto found = m_sounds.find( path );
    return found == m_sounds.end() || !found->second.IsCurrent() ? Sound() : found->second;
}

AudioBufferCache::Sound AudioBufferCache::CacheFile( UtfStringView file )
{
    if ( Sound known = Find( file ); known.buffer )
        return known;
    const UniquePtr<AudioFile> open = m_loader.OpenAudioFile( file, false );
    if ( !open )
    {
        SoundLog( "Error: Unable to open audio file: ", file );
        return {};
    }
    const Sound sound{
        m_audio.CreateBuffer( open->GetFormat(), open->GetSize(), open.get() ), open->GetMetadata() };
    if ( sound.buffer->GetRoom() > 0 )
        SoundLog( "Warning: audio file is shorter than its header says: ", file );

    constexpr unsigned long long cKiB = 1024, cMiB = cKiB * cKiB;
    const std::lock_guard lock( m_mutex );
    Sound& entry = m_sounds[ToNativePath( file )];
    if ( entry.IsCurrent() )
    {
        SoundLog( "Audio: warning: already cached: ", file );
        return entry;
    }
    m_cachedBytes += sound.buffer->GetCapacity() - ( entry.buffer ? entry.buffer->GetCapacity() : 0 );
    entry = sound;
    SoundLog( "Audio: caching '", file,
        StringFormat( "' (%.1fMB, total: %lluMB)", double( sound.buffer->GetCapacity() / cKiB ) / cKiB,
            ( m_cachedBytes + cMiB - 1 ) / cMiB ) );
    return sound;
}

} // namespace Vorl
