#include <benchmark/benchmark.h>

#include <vector>

#include <platform/xaudio2/Host.h>
#include <platform/xaudio2/XAudio2.h>

using namespace XAudio2;

namespace
{

constexpr std::size_t cVoices = 250;
constexpr UINT32 cSoundRate = 44100;
constexpr UINT32 cDeviceRate = 48000;
constexpr std::size_t cBlock = cDeviceRate / 100;
constexpr std::size_t cBlocks = 10; // so one iteration is a tenth of a second

/// A second of noise for each voice.
const std::vector<std::vector<std::int16_t>>& GetSounds()
{
    static const auto s_sounds = []
    {
        std::vector sounds( cVoices, std::vector<std::int16_t>( cSoundRate ) );
        unsigned number = 1;
        for ( auto& sound : sounds )
            for ( std::int16_t& sample : sound )
                sample = std::int16_t( ( number = number * 1664525 + 1013904223 ) >> 24 );
        return sounds;
    }();
    return s_sounds;
}

/// The same interpolation over the same samples, straight into two speakers.
void PlainLoop( benchmark::State& state )
{
    constexpr std::uint64_t cStep = ( std::uint64_t( cSoundRate ) << 32 ) / cDeviceRate;
    std::size_t block = 0;
    for ( auto _ : state )
        for ( std::size_t i = 0; i < cBlocks; ++i, block = ( block + 1 ) % 99 )
        {
            float speakers[cBlock][2] = {};
            for ( const auto& sound : GetSounds() )
            {
                std::uint64_t position = block * cBlock * cStep;
                for ( auto& [left, right] : speakers )
                {
                    const std::int16_t* at = &sound[position >> 32];
                    const float a = at[0], b = at[1], c = at[2], d = at[3];
                    const float t = float( std::uint32_t( position ) ) * 0x1p-32f;
                    const float sample =
                        b + 0.5f * t *
                                ( c - a + t * ( 2 * a - 5 * b + 4 * c - d + t * ( 3 * ( b - c ) + d - a ) ) );
                    left += sample * ( 0.3f / 32768 );
                    right += sample * ( 0.7f / 32768 );
                    position += cStep;
                }
            }
            benchmark::DoNotOptimize( speakers );
        }
}

void Mixer( benchmark::State& state )
{
    GetHost().Reset( { .drive = Drive::Hand, .sampleRate = cDeviceRate } );
    ComPtr<IXAudio2> engine;
    XAudio2Create( &engine );
    IXAudio2MasteringVoice* master;
    engine->CreateMasteringVoice( &master );
    IXAudio2SubmixVoice* submixes[5];
    for ( IXAudio2SubmixVoice*& submix : submixes )
        engine->CreateSubmixVoice( &submix, 2, cDeviceRate );

    for ( std::size_t i = 0; i < cVoices; ++i )
    {
        const WAVEFORMATEX format{ WAVE_FORMAT_PCM, 1, cSoundRate, cSoundRate * 2, 2, 16, 0 };
        XAUDIO2_SEND_DESCRIPTOR send{ 0, submixes[i % std::size( submixes )] };
        const XAUDIO2_VOICE_SENDS sends{ 1, &send };
        const XAUDIO2_BUFFER buffer{ .AudioBytes = cSoundRate * 2,
            .pAudioData = reinterpret_cast<const BYTE*>( GetSounds()[i].data() ),
            .LoopCount = XAUDIO2_LOOP_INFINITE };
        const float levels[] = { 0.3f, 0.7f };
        IXAudio2SourceVoice* voice;
        engine->CreateSourceVoice( &voice, &format, 0, 8, nullptr, &sends );
        voice->SetOutputMatrix( nullptr, 1, 2, levels );
        voice->SubmitSourceBuffer( &buffer );
        voice->Start();
    }
    for ( auto _ : state )
        benchmark::DoNotOptimize( GetHost().Render( cBlocks * cBlock ) );
}

BENCHMARK( PlainLoop )->Unit( benchmark::kMillisecond );
BENCHMARK( Mixer )->Unit( benchmark::kMillisecond );

} // namespace
