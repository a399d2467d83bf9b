#include <vorl/sound/GeigerCounterBufferCallback.h>

#include <cmath>

#include <vorl/base/EraseIf.h>
#include <vorl/data/PTree.h>
#include <vorl/io/RamStream.h>
#include <vorl/math/Random.h>
#include <vorl/report/Report.h>
#include <vorl/sound/AudioAbstract.h>
#include <vorl/sound/AudioSource.h>
#include <vorl/sound/detail/AudioFileWav.h>
#include <vorl/sound/detail/AudioLoader.h>

namespace Vorl
{

namespace
{

constexpr std::size_t cMaxSamples = 32;

template<class Value>
Value FindParameter(
    const AudioSynthParameters& parameters, const PTree& defaults, const char* name, Value otherwise )
{
    const auto found = parameters.find( UtfStringView( name ) );
    return found != parameters.end() ? Value( found->second ) : defaults.Get( name, otherwise );
}

} // namespace

GeigerCounterBufferCallback::GeigerCounterBufferCallback(
    UtfStringView filePath, float minLatency, float maxLatency )
    : m_minLatency( minLatency )
    , m_maxLatency( maxLatency )
    , m_filePath( filePath )
{
}

GeigerCounterBufferCallback::GeigerCounterBufferCallback(
    UtfStringView filePath, const AudioSynthParameters& parameters, const PTree& defaults )
    : GeigerCounterBufferCallback( filePath, FindParameter( parameters, defaults, "min_latency", 0.1f ),
          FindParameter( parameters, defaults, "max_latency", 2.0f ) )
{
    ReadEnvelope( parameters, defaults );
}

GeigerCounterBufferCallback::~GeigerCounterBufferCallback() = default;

void GeigerCounterBufferCallback::ReadEnvelope(
    const AudioSynthParameters& parameters, const PTree& defaults )
{
    m_envelope.SetParameter( AmplitudeEnvelope::cEnabled,
        FindParameter( parameters, defaults, AmplitudeEnvelope::cEnabled, false ) );
    for ( const char* name : { AmplitudeEnvelope::cAttack, AmplitudeEnvelope::cRelease } )
        m_envelope.SetParameter( name, FindParameter( parameters, defaults, name, 0.0f ) );
}

bool GeigerCounterBufferCallback::FillBuffer( AudioBuffer& buffer, AudioSource& source )
{
    buffer.FillWithSilence();
    Schedule( buffer );
    const bool hasChanged = m_metadata && m_metadata->hasChanged;
    if ( !m_samples.empty() && ( !std::exchange( m_hasTriedFile, true ) || hasChanged ) )
        OpenFile( source );
    MixClicks( buffer );
    m_context.m_latency = std::max<std::int64_t>( 0, m_context.m_latency - buffer.GetFrameCount() );
    m_envelope.Apply( buffer );
    return !( m_samples.empty() && m_stopping ) && !m_envelope.IsOver();
}

void GeigerCounterBufferCallback::Schedule( const AudioBuffer& buffer )
{
    const float advance = std::exchange( m_context.m_advance, 0 );
    const std::int64_t frames = buffer.GetFrameCountForSeconds( std::abs( advance ) );
    m_context.m_latency =
        std::max<std::int64_t>( 0, m_context.m_latency + ( advance > 0 ? -frames : frames ) );

    while ( !m_stopping && m_context.m_latency < buffer.GetFrameCount() && m_samples.size() < cMaxSamples )
    {
        m_samples.push_back( -m_context.m_latency );
        m_context.m_interval = std::max( 0.0f, std::lerp( m_minLatency, m_maxLatency, RandomFloat( 0, 1 ) ) );
        m_context.m_latency += buffer.GetFrameCountForSeconds( m_context.m_interval );
    }
}

void GeigerCounterBufferCallback::OpenFile( AudioSource& source )
{
    const AudioFileFormat fileFormat = GetFileFormat( m_filePath );
    VORL_ASSERT( fileFormat == Vorl::FILE_FORMAT_WAV );
    if ( fileFormat != FILE_FORMAT_WAV )
        return;
    AudioLoader& loader = source.GetAudio().GetLoader();
    SharedPtr<const AudioFileMetadata> metadata = loader.GetMetadata( m_filePath );
    SharedPtr<RamStream> bytes = metadata ? loader.GetRamStream( m_filePath ) : nullptr;
    // The buffers keep their format: a file that has another one now counts from the next play on.
    if ( !bytes || ( m_metadata && m_metadata->format != metadata->format ) )
        return;
    m_file = MakeUnique<AudioFileWav>( std::move( bytes ) );
    m_metadata = std::move( metadata );
    EraseIf( m_samples, [this]( std::int64_t position ) { return position >= m_file->GetSampleCount(); } );
}

void GeigerCounterBufferCallback::MixClicks( AudioBuffer& buffer )
{
    for ( std::int64_t& position : m_samples )
    {
        if ( !m_file )
            break;
        const std::int64_t sounded = std::max<std::int64_t>( position, 0 );
        m_file->Seek( sounded * m_file->GetFormat().GetAlignment(), SeekOrigin::Start );
        const std::int64_t mixed = buffer.MixWav( sounded - position, *m_file );
        position = sounded + mixed;
        if ( mixed == 0 ) // it has been reported, and once is enough
            m_file.reset();
    }
    const std::int64_t length = m_file ? m_file->GetSampleCount() : 0;
    EraseIf( m_samples, [&]( std::int64_t position ) { return !m_file || position >= length; } );
}

bool GeigerCounterBufferCallback::SetParameter( UtfStringView name, float value )
{
    if ( name != "min_latency" && name != "max_latency" )
        return SetCommonParameter( name, value );
    VORL_ASSERT( value >= 0.f );
    if ( name == "min_latency" )
    {
        m_minLatency = value;
        return true;
    }
    // A shorter maximum pulls the click that is due forward in proportion.
    if ( value < m_maxLatency && m_maxLatency > m_minLatency )
    {
        const float ratio = ( value - m_minLatency ) / ( m_maxLatency - m_minLatency );
        VORL_ASSERT( ratio >= 0.f );
        m_context.m_advance += ( 1 - ratio ) * m_context.m_interval;
        m_context.m_interval *= ratio;
    }
    m_maxLatency = value;
    return true;
}

bool GeigerCounterBufferCallback::SetCommonParameter( UtfStringView name, float value )
{
    if ( name != "stop" )
        return m_envelope.SetParameter( name, value );
    m_stopping = value != 0;
    if ( m_stopping )
        m_envelope.Release();
    return true;
}

AudioPulsarBufferCallback::AudioPulsarBufferCallback(
    UtfStringView filePath, const AudioSynthParameters& parameters, const PTree& defaults )
    : GeigerCounterBufferCallback( filePath, 1, 1 )
{
    m_minLatency = m_maxLatency = FindParameter( parameters, defaults, "latency", m_minLatency );
    ReadEnvelope( parameters, defaults );
}

bool AudioPulsarBufferCallback::SetParameter( UtfStringView name, float value )
{
    if ( name != "latency" )
        return SetCommonParameter( name, value );
    VORL_ASSERT( value >= 0.f );
    m_context.m_advance += m_minLatency - value;
    m_minLatency = m_maxLatency = value;
    return true;
}

} // namespace Vorl
