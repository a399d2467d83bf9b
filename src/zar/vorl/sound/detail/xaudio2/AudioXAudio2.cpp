#include <vorl/sound/detail/xaudio2/AudioXAudio2.h>

#include <vorl/base/StringFormat.h>
#include <vorl/perf/ProfilerScope.h>
#include <vorl/sound/detail/AudioEmitter.h>
#include <vorl/sound/detail/AudioLoader.h>
#include <vorl/sound/detail/DistanceCurve.h>
#include <vorl/sound/detail/SoundLog.h>
#include <vorl/sound/detail/xaudio2/AudioSourceXAudio2.h>
#include <vorl/sound/detail/xaudio2/AudioVoiceXAudio2.h>
#include <vorl/sound/detail/xaudio2/MMNotificationClient.h>

namespace Vorl
{

using namespace XAudio2;

namespace
{

constexpr UINT32 cLastStage = 65535;
constexpr float cDefaultReferenceDistance = 130;
constexpr float cDefaultRolloffFactor = 0.25f;
constexpr std::size_t cGaugeLength = 15;

const AudioGraphNode* FindMaster( const AudioGraphNode& node )
{
    if ( node.name == "master" )
        return &node;
    for ( const AudioGraphNode& child : node.children )
        if ( const AudioGraphNode* master = FindMaster( child ) )
            return master;
    return nullptr;
}

} // namespace

void AudioXAudio2::EngineCallback::OnCriticalError( HRESULT error )
{
    if ( error == XAUDIO2_E_DEVICE_DISCONNECTED )
        SoundLog( "Warning: Audio device disconnected" );
    else if ( error == XAUDIO2_E_DEVICE_INVALIDATED )
        SoundLog( "Error: audio device invalidated" );
    else
    {
        SoundLog( "Error: XAudio2 critical error: ", error );
        return;
    }
    deviceLost = true;
}

AudioXAudio2::AudioXAudio2( Vfs* vfs, std::uint16_t maxVoiceCount )
    : AudioBase( vfs, maxVoiceCount )
{
    if ( const HRESULT result = XAudio2Create( m_engine.GetAddressOf() ); FAILED( result ) )
    {
        SoundLog( "Failed to init XAudio2 engine: ", result );
        VORL_ASSERT( !"XAudio2Create error." );
        return;
    }
    const XAUDIO2_DEBUG_CONFIGURATION debug{ XAUDIO2_LOG_ERRORS | XAUDIO2_LOG_WARNINGS, XAUDIO2_LOG_ERRORS };
    m_engine->SetDebugConfiguration( &debug );
    m_engine->RegisterForCallbacks( &m_engineCallback );
}

AudioXAudio2::~AudioXAudio2()
{
    if ( m_engine )
    {
        Shutdown();
        m_engine->StopEngine();
        m_engine->UnregisterForCallbacks( &m_engineCallback );
    }
    m_loader.reset(); // its worker makes buffers through this device
}

std::int32_t AudioXAudio2::Initialize( const AudioInitDesc& desc )
{
    AudioBase::Initialize( desc );
    if ( !m_engine )
        return XAUDIO2_E_INVALID_CALL;
    IXAudio2MasteringVoice* master;
    if ( const HRESULT result = m_engine->CreateMasteringVoice( &master, AudioCategory_GameEffects );
         FAILED( result ) )
    {
        SoundLog( "Failed creating mastering voice: ", StringFormat( "%x", unsigned( result ) ) );
        m_engine.Reset();
        return result;
    }
    m_submixes.push_back( { "master", master } );
    ReadDevice( *master );

    const AudioGraphNode* root = FindMaster( desc.graph );
    if ( !root )
        VORL_ABORT( "Error: Invalid audio graph" );
    CreateSubmixes( *root, master, 0 );

    VORL_ASSERT( m_maxDistance == 1.f );
    m_distanceCurveFactory = MakeUnique<DistanceCurveFactoryXAudio2>( DistanceCurve::cDefaultMaxDistance );
    SetDefaultDistanceCurve( cDefaultReferenceDistance, cDefaultRolloffFactor );
    m_notificationClient = MakeUnique<MMNotificationClient>();
    return 0;
}

void AudioXAudio2::ReadDevice( IXAudio2MasteringVoice& master )
{
    XAUDIO2_VOICE_DETAILS details;
    master.GetVoiceDetails( &details );
    DWORD speakers = 0;
    master.GetChannelMask( &speakers );

    const UINT32 channels = std::min<UINT32>( details.InputChannels, SpatialMix::cMaxChannels );
    if ( channels < details.InputChannels )
        SoundLog( "Warning: Audio device output channels count out of limit: ", details.InputChannels );
    const bool hasLowFrequency = ( speakers & SPEAKER_LOW_FREQUENCY ) && channels >= 3;
    m_spatialMix.channels = channels;
    if ( hasLowFrequency )
        m_spatialMix.lowFrequencyChannel = channels == 3 ? 2 : 3;
    m_sampleRate = std::min( details.InputSampleRate, XAUDIO2_MAX_SAMPLE_RATE );

    SoundLog( "Initializing XAudio2. Channels: ", channels - hasLowFrequency, '.', int( hasLowFrequency ),
        "; Sample rate: ", details.InputSampleRate, "Hz",
        m_sampleRate == details.InputSampleRate
            ? ""
            : StringFormat( " (internally: %d Hz)", int( m_sampleRate ) ) );
}

void AudioXAudio2::CreateSubmixes(
    const AudioGraphNode& parent, IXAudio2Voice* parentVoice, std::uint32_t depth )
{
    XAUDIO2_SEND_DESCRIPTOR send{ 0, parentVoice };
    const XAUDIO2_VOICE_SENDS sends{ 1, &send };
    for ( const AudioGraphNode& node : parent.children )
    {
        IXAudio2SubmixVoice* submixVoice = nullptr;
        const HRESULT result = m_engine->CreateSubmixVoice(
            &submixVoice, m_spatialMix.channels, m_sampleRate, 0, cLastStage - depth, &sends );
        if ( result == XAUDIO2_E_INVALID_CALL )
            Assert( "XAUDIO2_E_INVALID_CALL" );
        else if ( FAILED( result ) )
            Assert( Message( "XAudio2::CreateSubmixVoice failed: ", result ) );
        if ( !submixVoice )
            VORL_ABORT( "submixVoice" );
        m_submixNames.push_back( node.name );
        m_submixes.push_back( { node.name, submixVoice } );
        CreateSubmixes( node, submixVoice, depth + 1 );
    }
}

void AudioXAudio2::OnTick( float seconds )
{
    const ProfilerScope zone( "AudioDevice" );
    AudioBase::OnTick( seconds );
    Audio3dSync();
}

void AudioXAudio2::Shutdown()
{
    if ( m_submixes.empty() )
        return;
    AudioBase::Shutdown();
    for ( ; !m_submixes.empty(); m_submixes.pop_back() )
        m_submixes.back().voice->DestroyVoice();
    m_submixNames.clear();
    m_notificationClient.reset();
}

SharedPtr<AudioBuffer> AudioXAudio2::CreateBuffer(
    const AudioFormat& format, std::int64_t size, SeekableStream* stream )
{
    auto buffer = MakeShared<AudioBuffer>( format, size, &m_allocator );
    if ( stream )
    {
        stream->Seek( 0, SeekOrigin::Start );
        buffer->Fill( *stream );
    }
    return buffer;
}

SharedPtr<AudioSource> AudioXAudio2::CreateSourceForBuffer(
    SharedPtr<const SoundDef> definition, SharedPtr<AudioBuffer> buffer )
{
    SharedPtr<AudioSource> source = CreateStreamSource( std::move( definition ), buffer->GetFormat() );
    if ( source )
        source->SetBuffer( std::move( buffer ) );
    return source;
}

SharedPtr<AudioSource> AudioXAudio2::CreateSourceWithCallback( SharedPtr<const SoundDef> definition,
    const AudioFormat& format, SharedPtr<AudioBufferCallbackAbstract> callback )
{
    if ( m_engineCallback.deviceLost )
        return nullptr;
    return MakeShared<AudioSourceXAudio2>( std::move( definition ), format, *this, std::move( callback ) );
}

SharedPtr<AudioSource> AudioXAudio2::CreateStreamSource(
    SharedPtr<const SoundDef> definition, const AudioFormat& format )
{
    return CreateSourceWithCallback( std::move( definition ), format, nullptr );
}

SharedPtr<AudioEmitter> AudioXAudio2::CreateEmitter()
{
    return MakeShared<AudioEmitter>();
}

SharedPtr<AudioVoice> AudioXAudio2::_CreateVoice(
    const AudioFormat& format, std::uint8_t submix, std::uint8_t flags )
{
    IXAudio2Voice* output = submix < m_submixes.size() ? m_submixes[submix].voice : nullptr;
    if ( !output )
        Assert( "sendList" );
    auto voice =
        MakeShared<AudioVoiceXAudio2>( submix, format, std::uint8_t( m_spatialMix.channels ), flags );
    return voice->Create( *m_engine.Get(), format, output ) ? voice : nullptr;
}

AudioXAudio2::Submix* AudioXAudio2::FindSubmix( UtfStringView name, std::size_t first )
{
    for ( std::size_t index = first; index < m_submixes.size(); ++index )
        if ( m_submixes[index].name == name )
            return &m_submixes[index];
    if ( m_unknownSubmixes.insert( UtfString( name ) ).second )
        Assert( Message( "Error: invalid submix name: ", name ) );
    return nullptr;
}

void AudioXAudio2::SetFactor( UtfStringView name, float Submix::*factor, float volume )
{
    if ( !( volume >= 0 && volume <= 1 ) )
    {
        Assert( Message( "Warning: Setting volume out of range: ", volume ) );
        volume = volume > 1 ? 1 : 0;
    }
    if ( Submix* submix = FindSubmix( name ) )
    {
        submix->*factor = volume;
        submix->voice->SetVolume( submix->volume * submix->gain );
    }
}

void AudioXAudio2::SetSubmixVolume( UtfStringView name, float volume )
{
    SetFactor( name, &Submix::volume, volume );
}

void AudioXAudio2::SetSubmixGain( UtfStringView name, float gain )
{
    SetFactor( name, &Submix::gain, gain );
}

float AudioXAudio2::GetSubmixVolume( UtfStringView name )
{
    const Submix* submix = FindSubmix( name );
    return submix ? submix->volume : 0;
}

std::uint8_t AudioXAudio2::GetSubmixIndex( UtfStringView name )
{
    const Submix* submix = FindSubmix( name, 1 );
    return submix ? std::uint8_t( submix - m_submixes.data() ) : 0;
}

UtfString AudioXAudio2::GetVolumeReport()
{
    UtfString report;
    for ( const Submix& submix : m_submixes )
    {
        std::string gauge( cGaugeLength, '-' );
        gauge[std::size_t( ( cGaugeLength - 1 ) * submix.volume * submix.gain )] = '#';
        report +=
            StringFormat( "\n%20s [%s]", report.empty() ? "Master" : submix.name.c_str(), gauge.c_str() );
    }
    return report;
}

} // namespace Vorl
