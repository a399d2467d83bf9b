#include <platform/xaudio2/detail/Engine.h>

#include <bit>
#include <cstdio>
#include <optional>

#include <platform/xaudio2/detail/SourceVoice.h>
#include <platform/xaudio2/detail/Speakers.h>

namespace XAudio2
{

namespace
{

using Clock = std::chrono::steady_clock;

constexpr UINT32 cBlocksPerSecond = 100;
constexpr UINT32 cMasterStage = UINT32( -1 );

/// After the process has stood still, no more than this is made up for.
constexpr std::chrono::milliseconds cLongestDelay( 200 );

std::size_t GetBlockFrames( const Device& device )
{
    return device.sampleRate / cBlocksPerSecond;
}

class MasteringVoice final : public Voice<IXAudio2MasteringVoice>
{
public:
    MasteringVoice( Engine& engine, const Device& device )
        : Voice( engine, device.channels, device.sampleRate, cMasterStage, nullptr )
        , m_hasLowFrequencySpeaker( device.hasLowFrequencySpeaker )
    {
    }

    HRESULT GetChannelMask( DWORD* mask ) override
    {
        *mask = m_hasLowFrequencySpeaker ? SPEAKER_LOW_FREQUENCY : 0;
        for ( DWORD speaker = 1; speaker && std::size_t( std::popcount( *mask ) ) < send.GetInputs();
              speaker <<= 1 )
            *mask |= speaker & ~SPEAKER_LOW_FREQUENCY;
        return S_OK;
    }

private:
    const bool m_hasLowFrequencySpeaker;
};

} // namespace

HRESULT XAudio2Create( IXAudio2** engine )
{
    const HRESULT failure = GetHost().GetFailure( "XAudio2Create" );
    *engine = failure ? nullptr : new Engine;
    return failure;
}

Engine::Engine()
{
    const std::lock_guard lock( GetHost().m_listsMutex );
    GetHost().m_engines.push_back( this );
}

Engine::~Engine()
{
    StopThread();
    const std::lock_guard lock( GetHost().m_listsMutex );
    std::erase( GetHost().m_engines, this );
}

void Engine::SetDebugConfiguration( const XAUDIO2_DEBUG_CONFIGURATION* configuration )
{
    m_tracesErrors = configuration->TraceMask & XAUDIO2_LOG_ERRORS;
}

HRESULT Engine::Refuse( const char* call ) const
{
    if ( m_tracesErrors )
        std::fprintf( stderr, "XAudio2: invalid call of %s\n", call );
    return XAUDIO2_E_INVALID_CALL;
}

HRESULT Engine::RegisterForCallbacks( IXAudio2EngineCallback* callback )
{
    const std::lock_guard lock( m_mutex );
    m_callbacks.push_back( callback );
    return S_OK;
}

void Engine::UnregisterForCallbacks( IXAudio2EngineCallback* callback )
{
    const std::lock_guard lock( m_mutex );
    std::erase( m_callbacks, callback );
}

HRESULT Engine::CreateMasteringVoice( IXAudio2MasteringVoice** voice, AUDIO_STREAM_CATEGORY )
{
    *voice = nullptr;
    if ( const HRESULT failure = GetHost().GetFailure( "CreateMasteringVoice" ) )
        return failure;
    const Device device = GetHost().GetDevice();
    const std::lock_guard lock( m_mutex );
    if ( m_master || device.channels == 0 || device.sampleRate < XAUDIO2_MIN_SAMPLE_RATE )
        return Refuse( "CreateMasteringVoice" );

    auto master = std::make_unique<MasteringVoice>( *this, device );
    *voice = master.get();
    m_master = m_buses.emplace_back( std::move( master ) ).get();
    m_device = device;
    m_isRunning = true;
    m_isLost = false;
    if ( device.drive != Drive::Hand )
        m_thread = std::jthread( [this, device]( std::stop_token stop ) { Run( stop, device ); } );
    return S_OK;
}

HRESULT Engine::CreateSubmixVoice( IXAudio2SubmixVoice** voice, UINT32 channels, UINT32 rate, UINT32,
    UINT32 stage, const XAUDIO2_VOICE_SENDS* sends )
{
    *voice = nullptr;
    if ( const HRESULT failure = GetHost().GetFailure( "CreateSubmixVoice" ) )
        return failure;
    const std::lock_guard lock( m_mutex );
    Node* destination = FindDestination( sends );
    if ( !destination || destination->stage <= stage || channels == 0 ||
         channels > XAUDIO2_MAX_AUDIO_CHANNELS )
        return Refuse( "CreateSubmixVoice" );

    auto submix = std::make_unique<Voice<IXAudio2SubmixVoice>>( *this, channels, rate, stage, destination );
    *voice = submix.get();
    m_buses.insert( std::ranges::upper_bound( m_buses, stage, {}, &Node::stage ), std::move( submix ) );
    return S_OK;
}

HRESULT Engine::CreateSourceVoice( IXAudio2SourceVoice** voice, const WAVEFORMATEX* format, UINT32,
    float maxRatio, IXAudio2VoiceCallback* callback, const XAUDIO2_VOICE_SENDS* sends )
{
    *voice = nullptr;
    if ( const HRESULT failure = GetHost().GetFailure( "CreateSourceVoice" ) )
        return failure;
    const std::lock_guard lock( m_mutex );
    Node* destination = FindDestination( sends );
    if ( !destination || !SourceVoice::IsPlayable( *format ) ||
         !( maxRatio >= XAUDIO2_MIN_FREQ_RATIO && maxRatio <= 1 / XAUDIO2_MIN_FREQ_RATIO ) )
        return Refuse( "CreateSourceVoice" );

    m_sources.push_back( std::make_unique<SourceVoice>( *this, *format, maxRatio, callback, destination ) );
    *voice = m_sources.back().get();
    return S_OK;
}

Node* Engine::FindDestination( const XAUDIO2_VOICE_SENDS* sends ) const
{
    if ( !sends )
        return m_master;
    if ( sends->SendCount != 1 )
        return nullptr;
    const auto found = std::ranges::find( m_buses, sends->pSends->pOutputVoice, &Node::handle );
    return found == m_buses.end() ? nullptr : found->get();
}

void Engine::Destroy( Node* voice )
{
    if ( voice->stage == cMasterStage )
        StopEngine();
    const std::lock_guard lock( m_mutex );
    if ( voice == m_master )
        m_master = nullptr;
    const auto removeFrom = [voice]( auto& voices )
    {
        for ( const auto& other : voices )
            if ( other->destination == voice )
                other->destination = nullptr;
        std::erase_if( voices, [voice]( const auto& other ) { return other.get() == voice; } );
    };
    removeFrom( m_buses );
    removeFrom( m_sources );
}

void Engine::StopEngine()
{
    StopThread();
    const std::lock_guard lock( m_mutex );
    m_isRunning = false;
}

void Engine::StopThread()
{
    m_thread = {};
}

void Engine::LoseDevice( HRESULT error )
{
    const std::lock_guard lock( m_mutex );
    m_isLost = true;
    for ( IXAudio2EngineCallback* callback : m_callbacks )
        callback->OnCriticalError( error );
}

void Engine::RaiseVoiceError( HRESULT error )
{
    const std::lock_guard lock( m_mutex );
    for ( const auto& source : m_sources )
        source->RaiseError( error );
}

std::size_t Engine::GetVoiceCount() const
{
    const std::lock_guard lock( m_mutex );
    return m_buses.size() + m_sources.size();
}

std::vector<float> Engine::RenderByHand( std::size_t frames )
{
    const std::lock_guard lock( m_mutex );
    if ( !m_isRunning || m_device.drive != Drive::Hand )
        return {};
    std::vector<float> samples( frames * m_device.channels );
    const std::size_t block = GetBlockFrames( m_device ) * m_device.channels;
    for ( std::size_t at = 0; at < samples.size(); at += block )
        MixBlock( std::span( samples ).subspan( at, std::min( block, samples.size() - at ) ) );
    return samples;
}

void Engine::Run( std::stop_token stop, Device device )
{
    pthread_setname_np( pthread_self(), "XAudio2" );
    std::optional<Speakers> speakers;
    if ( device.drive == Drive::Speakers && !speakers.emplace( device ).IsOpen() )
        speakers.reset();

    const std::size_t frames = GetBlockFrames( device );
    const std::chrono::nanoseconds blockTime( frames * std::nano::den / device.sampleRate );
    std::vector<float> block( frames * device.channels );
    for ( Clock::time_point due = Clock::now(); !stop.stop_requested(); )
    {
        {
            const std::lock_guard lock( m_mutex );
            MixBlock( block );
        }
        if ( speakers && !speakers->Play( block ) )
        {
            speakers.reset();
            LoseDevice( XAUDIO2_E_DEVICE_INVALIDATED );
        }
        // A device sets the pace itself; but one that takes everything at once must not make this loop spin.
        due = std::max( due + ( speakers ? blockTime / 2 : blockTime ), Clock::now() - cLongestDelay );
        std::this_thread::sleep_until( due );
    }
}

void Engine::MixBlock( std::span<float> interleaved )
{
    const std::size_t channels = m_device.channels;
    const std::size_t frames = interleaved.size() / channels;
    for ( const auto& bus : m_buses )
    {
        bus->input.Shape( bus->send.GetInputs(), frames );
        bus->input.Clear();
    }
    m_output.Shape( channels, frames );
    m_output.Clear();

    for ( const auto& source : m_sources )
        source->Mix( m_device.sampleRate, frames, m_decoded, m_resampled );
    for ( const auto& bus : m_buses )
        if ( bus->destination )
            bus->send.Mix( bus->input, bus->destination->input, frames );
    if ( !m_isLost )
        m_master->send.Mix( m_master->input, m_output, frames );

    for ( std::size_t channel = 0; channel < channels; ++channel )
        for ( std::size_t frame = 0; frame < frames; ++frame )
            interleaved[frame * channels + channel] = std::clamp( m_output[channel][frame], -1.0f, 1.0f );
}

} // namespace XAudio2
