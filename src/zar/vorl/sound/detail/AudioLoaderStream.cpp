#include <vorl/sound/detail/AudioLoaderStream.h>

#include <algorithm>

namespace Vorl
{

namespace
{

constexpr std::uint32_t cMachineIntervalMilliseconds = 1000;

} // namespace

AudioLoaderStream::AudioLoaderStream( UtfStringView name, const AudioFileMetadata& metadata )
    : m_size( metadata.size )
    , m_name( name )
    , m_file( MakeShared<UniquePtr<AudioFile>>() )
{
}

AudioLoaderJob AudioLoaderStream::BeginJob( SharedPtr<AudioBuffer> buffer ) const
{
    return { .name = m_name, .buffer = std::move( buffer ), .file = m_file };
}

void AudioLoaderStream::Plan( AudioLoaderJob& job )
{
    const std::int64_t at = job.buffer->GetLoadedSize();
    if ( const std::int64_t size = job.buffer->Extend( m_size - m_position ) )
    {
        job.pieces.push_back( { m_position, at, size } );
        m_position += size;
    }
}

AudioLoaderSoundMachineStream::AudioLoaderSoundMachineStream(
    UtfStringView name, const AudioFileMetadata& metadata )
    : AudioLoaderStream( name, metadata )
    , m_period( metadata.format.GetSizeForMilliseconds( cMachineIntervalMilliseconds ) )
{
}

void AudioLoaderSoundMachineStream::Plan( AudioLoaderJob& job )
{
    if ( IsEnd() )
        return;
    job.preload = job.mixes = true;
    const std::int64_t at = job.buffer->GetLoadedSize();
    const std::int64_t end = m_position + job.buffer->GetRoom();
    job.buffer->FillWithSilence();

    const std::int64_t copiesOver = m_position < m_size ? 0 : ( m_position - m_size ) / m_period + 1;
    for ( std::int64_t start = copiesOver * m_period; start < end; start += m_period )
    {
        const std::int64_t first = std::max( start, m_position );
        job.pieces.push_back(
            { first - start, at + first - m_position, std::min( start + m_size, end ) - first } );
    }
    m_position = end;
}

} // namespace Vorl
