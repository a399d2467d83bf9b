#include <vorl/sound/detail/AudioBuffer.h>

#include <algorithm>
#include <cmath>
#include <cstring>

#include <vorl/report/Message.h>
#include <vorl/report/Report.h>
#include <vorl/sound/detail/AudioFileWav.h>

namespace Vorl
{

namespace
{

constexpr float cFullScale = 32768;
constexpr float cMostFrames = 1e15f;
constexpr int cSilenceOf8Bits = 128;

template<class Sample, int silence>
void AddSamples( std::uint8_t* sums, const std::uint8_t* samples, std::int64_t bytes )
{
    using Limits = std::numeric_limits<Sample>;
    for ( std::size_t at = 0; at + sizeof( Sample ) <= std::size_t( bytes ); at += sizeof( Sample ) )
    {
        Sample sum, sample;
        std::memcpy( &sum, sums + at, sizeof sum );
        std::memcpy( &sample, samples + at, sizeof sample );
        sum = Sample( std::clamp<int>( sum + sample - silence, Limits::min(), Limits::max() ) );
        std::memcpy( sums + at, &sum, sizeof sum );
    }
}

} // namespace

AudioBuffer::AudioBuffer( const AudioFormat& format, std::int64_t capacity, Allocator* allocator )
    : m_format( format )
    , m_data( std::size_t( capacity ), boost::container::default_init, allocator )
{
}

std::int64_t AudioBuffer::GetFrameCountForSeconds( float seconds ) const
{
    const float frames = float( m_format.freq ) * seconds;
    if ( frames >= 0 && frames <= cMostFrames )
        return std::int64_t( frames );
    Assert( Message( "Error: invalid length of a sound in seconds: ", seconds ) );
    return 0;
}

std::int64_t AudioBuffer::Fill( SeekableStream& stream )
{
    const std::int64_t oldSize = m_size;
    const std::int64_t readCount = GetRoom() ? stream.Read( GetData() + oldSize, GetRoom() ) : 0;
    if ( readCount > GetRoom() )
        Assert( "oldSize + readCount <= m_data.capacity()" );
    return Extend( readCount );
}

void AudioBuffer::Cut( std::int64_t frames )
{
    m_size = std::min( m_size, frames * m_format.GetAlignment() );
}

std::int64_t AudioBuffer::Extend( std::int64_t count )
{
    count = std::clamp<std::int64_t>( count, 0, GetRoom() );
    m_size += count;
    return count;
}

void AudioBuffer::AppendSilence( std::int64_t count )
{
    std::uint8_t* end = GetData() + m_size;
    std::fill_n( end, Extend( count ), m_format.bitdepth == 8 ? cSilenceOf8Bits : 0 );
}

std::int64_t AudioBuffer::Add( std::int64_t at, AudioFile& file, std::int64_t count )
{
    const auto add =
        m_format.bitdepth == 8 ? &AddSamples<std::uint8_t, cSilenceOf8Bits> : &AddSamples<std::int16_t, 0>;
    std::uint8_t decoded[4096];
    const std::int64_t most = sizeof decoded - sizeof decoded % m_format.GetAlignment();

    count = std::min( count, m_size - at );
    std::int64_t added = 0;
    while ( added < count )
    {
        const std::int64_t read = file.Read( decoded, std::min( count - added, most ) );
        if ( read <= 0 )
            break;
        add( GetData() + at + added, decoded, read );
        added += read;
    }
    return added;
}

bool AudioBuffer::HasSample( std::int64_t frame ) const
{
    VORL_ASSERT( m_format.bitdepth == 16 );
    VORL_ASSERT( m_format.channels == 1 );
    if ( m_format.bitdepth != 16 || m_format.channels != 1 )
        return false;
    if ( frame >= 0 && frame < GetFrameCount() )
        return true;
    Assert( "offset < m_data.size()" );
    return false;
}

float AudioBuffer::GetSample( std::int64_t frame ) const
{
    std::int16_t sample = 0;
    if ( HasSample( frame ) )
        std::memcpy( &sample, GetData() + frame * sizeof sample, sizeof sample );
    return sample / cFullScale;
}

void AudioBuffer::SetSample( std::int64_t frame, float value )
{
    const auto sample = std::int16_t(
        std::isnan( value ) ? 0 : std::clamp( value * cFullScale, -cFullScale, cFullScale - 1 ) );
    if ( HasSample( frame ) )
        std::memcpy( GetData() + frame * sizeof sample, &sample, sizeof sample );
}

std::int64_t AudioBuffer::MixWav( std::int64_t startFrame, AudioFileWav& file )
{
    if ( !HasSample( startFrame ) || !file.GetMetadata() )
        return 0;
    const std::int64_t frame = m_format.GetAlignment();
    if ( file.GetFormat().bitdepth == 16 && file.GetFormat().channels == 1 )
        return Add( startFrame * frame, file, m_size ) / frame;
    Assert( "Error: only a 16-bit mono file can be mixed" );
    return 0;
}

} // namespace Vorl
