#include <gmock/gmock.h>

#include <atomic>
#include <cmath>
#include <future>
#include <numbers>
#include <semaphore>
#include <span>

#include <platform/xaudio2/Host.h>
#include <platform/xaudio2/XAudio2.h>

using namespace XAudio2;
using namespace std::chrono_literals;
using testing::ElementsAre;

namespace
{

using Samples = std::vector<std::int16_t>;

class Mixer
    : public testing::Test
    , public IXAudio2VoiceCallback
{
protected:
    void Open( const Device& device = { .drive = Drive::Hand, .channels = 1 } )
    {
        GetHost().Reset( device );
        ASSERT_EQ( XAudio2Create( &m_engine ), S_OK );
        ASSERT_EQ( m_engine->CreateMasteringVoice( &m_master ), S_OK );
    }

    void TearDown() override
    {
        m_engine->Release();
        EXPECT_EQ( GetHost().GetVoiceCount(), 0u );
    }

    IXAudio2SourceVoice* StartVoice( UINT32 rate = 48000, UINT16 channels = 1, IXAudio2Voice* to = nullptr )
    {
        const WAVEFORMATEX format{
            WAVE_FORMAT_PCM, channels, rate, rate * channels * 2, UINT16( channels * 2 ), 16, 0 };
        XAUDIO2_SEND_DESCRIPTOR send{ 0, to };
        const XAUDIO2_VOICE_SENDS sends{ 1, &send };
        IXAudio2SourceVoice* voice;
        EXPECT_EQ( m_engine->CreateSourceVoice( &voice, &format, 0, 8, this, to ? &sends : nullptr ), S_OK );
        voice->Start();
        return voice;
    }

    static HRESULT Submit(
        IXAudio2SourceVoice* voice, std::span<const std::int16_t> samples, XAUDIO2_BUFFER buffer = {} )
    {
        buffer.AudioBytes = UINT32( samples.size_bytes() );
        buffer.pAudioData = reinterpret_cast<const BYTE*>( samples.data() );
        return voice->SubmitSourceBuffer( &buffer );
    }

    static Samples Render( std::size_t frames )
    {
        Samples samples;
        for ( const float sample : GetHost().Render( frames ) )
            samples.push_back( std::int16_t( std::lround( sample * 32768 ) ) );
        return samples;
    }

    void OnBufferEnd( void* ) override
    {
        ++m_bufferEnds;
        if ( m_onBufferEnd )
            m_onBufferEnd();
    }

    void OnStreamEnd() override { m_streamEnds.release(); }

    void OnVoiceError( void*, HRESULT ) override {}

    const Samples m_ramp = { 1, 2, 3, 4, 5, 6 };
    const Samples m_level = Samples( 4800, 8000 );
    IXAudio2* m_engine = nullptr;
    IXAudio2MasteringVoice* m_master = nullptr;
    std::atomic<int> m_bufferEnds = 0;
    std::counting_semaphore<> m_streamEnds{ 0 };
    std::function<void()> m_onBufferEnd;
};

TEST_F( Mixer, PlaysRegionsAndLoopsOneAfterTheOther )
{
    Open();
    IXAudio2SourceVoice* voice = StartVoice();
    Submit( voice, m_ramp, { .PlayBegin = 1, .PlayLength = 2 } );
    Submit( voice, m_ramp,
        { .Flags = XAUDIO2_END_OF_STREAM, .PlayBegin = 2, .LoopBegin = 1, .LoopLength = 3, .LoopCount = 2 } );

    EXPECT_THAT( Render( 5 ), ElementsAre( 2, 3, 3, 4, 2 ) );
    EXPECT_EQ( m_bufferEnds, 1 );
    EXPECT_THAT( Render( 9 ), ElementsAre( 3, 4, 2, 3, 4, 5, 6, 0, 0 ) );
    EXPECT_EQ( m_bufferEnds, 2 );
    EXPECT_TRUE( m_streamEnds.try_acquire() );
}

TEST_F( Mixer, RefusesRegionsOutsideTheBuffer )
{
    Open();
    IXAudio2SourceVoice* voice = StartVoice();
    for ( const XAUDIO2_BUFFER& buffer :
        { XAUDIO2_BUFFER{ .PlayBegin = 6 }, { .PlayBegin = 2, .PlayLength = UINT32( -1 ) },
            { .LoopBegin = 6, .LoopCount = 1 }, { .LoopBegin = 4, .LoopLength = 3, .LoopCount = 1 },
            { .PlayBegin = 4, .LoopLength = 2, .LoopCount = 1 } } )
        EXPECT_EQ( Submit( voice, m_ramp, buffer ), XAUDIO2_E_INVALID_CALL );
}

TEST_F( Mixer, AnyRateKeepsTheCurveAcrossBuffersAndBlocks )
{
    Open();
    for ( const auto& [rate, ratio] : { std::pair( 44100u, 1.0f ), { 8000u, 1.5f }, { 96000u, 7.3f } } )
    {
        const auto wave = [&]( double frame ) { return 16000 * std::sin( frame * std::numbers::pi / 20 ); };
        Samples samples( 30000 );
        for ( std::size_t i = 0; i < samples.size(); ++i )
            samples[i] = std::int16_t( std::lround( wave( double( i ) ) ) );
        IXAudio2SourceVoice* voice = StartVoice( rate );
        voice->SetFrequencyRatio( ratio );
        Submit( voice, std::span( samples ).first( 333 ) );
        Submit( voice, std::span( samples ).subspan( 333 ) );

        const Samples heard = Render( 1999 );
        for ( std::size_t i = 8; i < heard.size(); ++i )
            ASSERT_NEAR( heard[i], wave( double( i ) * rate * ratio / 48000 ), 3 ) << rate << " " << i;
        voice->DestroyVoice();
    }
}

TEST_F( Mixer, MatricesAndVolumesMultiplyThroughTheTreeAndGlide )
{
    Open( { .drive = Drive::Hand } );
    IXAudio2SubmixVoice *outer, *inner;
    ASSERT_EQ( m_engine->CreateSubmixVoice( &outer, 2, 48000, 0, 9 ), S_OK );
    XAUDIO2_SEND_DESCRIPTOR send{ 0, outer };
    const XAUDIO2_VOICE_SENDS sends{ 1, &send };
    EXPECT_EQ( m_engine->CreateSubmixVoice( &inner, 2, 48000, 0, 9, &sends ), XAUDIO2_E_INVALID_CALL );
    ASSERT_EQ( m_engine->CreateSubmixVoice( &inner, 2, 48000, 0, 8, &sends ), S_OK );

    IXAudio2SourceVoice* voice = StartVoice( 48000, 1, inner );
    const float levels[] = { 1, 0.25f };
    EXPECT_EQ( voice->SetOutputMatrix( inner, 1, 1, levels ), XAUDIO2_E_INVALID_CALL );
    voice->SetOutputMatrix( inner, 1, 2, levels );
    outer->SetVolume( 0.5f );
    m_master->SetVolume( 0.5f );
    Submit( voice, m_level );
    EXPECT_THAT( Render( 1 ), ElementsAre( 2000, 500 ) );

    voice->SetVolume( 0 );
    const Samples fading = Render( 480 );
    EXPECT_NEAR( fading[0], 2000, 5 );
    EXPECT_EQ( fading[2 * 239], 1000 );
    EXPECT_EQ( fading[2 * 479], 0 );
}

TEST_F( Mixer, WhatIsStoppedOrFlushedFadesOutAndGoesOnFromSilence )
{
    Open();
    IXAudio2SourceVoice* voice = StartVoice( 44100 );
    Submit( voice, m_level, { .LoopCount = XAUDIO2_LOOP_INFINITE } );
    Render( 480 );
    Samples heard;
    const auto listen = [&]( std::int16_t end )
    {
        for ( int block = 0; block < 2; ++block )
            std::ranges::copy( Render( 480 ), std::back_inserter( heard ) );
        EXPECT_EQ( heard.back(), end );
    };
    heard.push_back( 8000 );
    voice->Stop();
    listen( 0 );
    voice->Start();
    listen( 8000 );
    voice->Stop();
    voice->FlushSourceBuffers();
    listen( 0 );
    for ( std::size_t i = 1; i < heard.size(); ++i )
        ASSERT_LE( std::abs( heard[i] - heard[i - 1] ), 18 ) << i;

    // A new sound begins at once, beside the end of the other.
    voice->Start();
    Submit( voice, m_level );
    Render( 480 );
    voice->FlushSourceBuffers();
    Submit( voice, m_level );
    EXPECT_NEAR( Render( 480 ).front(), 16000, 20 );
    EXPECT_EQ( Render( 480 ).front(), 8000 );
}

TEST_F( Mixer, TheLowPassFilterTakesOutHighTones )
{
    Open();
    const Samples shrill = { 9000, -7000 };
    IXAudio2SourceVoice* voice = StartVoice();
    const XAUDIO2_FILTER_PARAMETERS filter{ LowPassFilter, 0.1f, 1 };
    voice->SetFilterParameters( &filter );
    Submit( voice, shrill, { .LoopCount = XAUDIO2_LOOP_INFINITE } );
    EXPECT_NEAR( Render( 1000 ).back(), 1000, 30 );
}

TEST_F( Mixer, FlushedBuffersAreReportedAndNeverReadAgain )
{
    Open( { .drive = Drive::Clock } );
    for ( int round = 1; round <= 20; ++round )
    {
        IXAudio2SourceVoice* voice = StartVoice( 44100 );
        const Samples samples( 1000, 1 );
        Submit( voice, samples, { .LoopCount = XAUDIO2_LOOP_INFINITE } );
        Submit( voice, samples, { .Flags = XAUDIO2_END_OF_STREAM } );
        std::this_thread::sleep_for( 3ms );
        if ( round % 2 )
            voice->FlushSourceBuffers();
        else
            voice->DestroyVoice();
        EXPECT_EQ( m_bufferEnds, 2 * round );
    }
    EXPECT_FALSE( m_streamEnds.try_acquire() );
}

TEST_F( Mixer, SettersDoNotWaitForTheMixing )
{
    Open();
    IXAudio2SourceVoice* voice = StartVoice();
    std::future<void> setters;
    m_onBufferEnd = [&]
    {
        setters = std::async( std::launch::async,
            [&]
            {
                const float level = 0.5f;
                voice->SetVolume( level );
                voice->SetOutputMatrix( nullptr, 1, 1, &level );
                voice->SetFrequencyRatio( 2 );
                voice->Stop();
                m_master->SetVolume( level );
            } );
        EXPECT_EQ( setters.wait_for( 20s ), std::future_status::ready );
    };
    Submit( voice, m_ramp );
    Render( 100 );
    EXPECT_EQ( m_bufferEnds, 1 );
}

TEST_F( Mixer, SoundsEndInTheirTimeWithOrWithoutSpeakers )
{
    const auto start = std::chrono::steady_clock::now();
    Open( {} );
    m_master->SetVolume( 0 );
    Submit( StartVoice( 24000 ), m_level, { .Flags = XAUDIO2_END_OF_STREAM } );
    EXPECT_TRUE( m_streamEnds.try_acquire_for( 20s ) );
    EXPECT_GT( std::chrono::steady_clock::now() - start, 90ms );
}

} // namespace
