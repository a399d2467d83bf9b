#include "SoundTest.h"

#include <vorl/sound/detail/DistanceCurve.h>

using namespace Vorl;

namespace
{

using Placing = SoundTest;

TEST( SpatialMix, GivesEachSpeakerItsShare )
{
    struct Case
    {
        std::uint32_t channels;
        std::vector<Math::Vector3> listeners;
        Math::Vector3 position;
        SpatialMix::Gains gains;
    };

    const Case cases[] = {
        { 1, { {} }, { 0, 0, 9 }, { 1 } },
        { 2, { {} }, { 0, 0, 9 }, { 0, 1 } },
        { 2, { {} }, { -9, 0, -9 }, { 0.75f, 0.25f } },
        { 2, { {} }, { -9, 0, 0 }, { 0.5f, 0.5f } },
        { 2, { {} }, { 0, 9, 0 }, { 0.5f, 0.5f } },
        { 2, { {} }, { 0, 0, 3 }, { 0.25f, 0.75f } },
        { 2, {}, { 0, 0, 3 }, {} },
        { 2, { {} }, { NAN, 0, 3 }, {} },
        { 2, { { 0, 0, -9 }, {} }, {}, { 0.25f, 0.75f } },
        { 4, { {} }, { 9, 0, 0 }, { 0.5f, 0.5f } },
        { 4, { {} }, { -9, 0, 0 }, { 0, 0, 0.5f, 0.5f } },
        { 6, { {} }, { 0, 0, -9 }, { 0.5f, 0, 0, 0.25f, 0.5f } },
        { 7, { {} }, { -9, 0, 9 }, { 0, 0, 0, 0.25f, 0, 0.5f, 0.5f } },
        { 8, { {} }, { 0, 0, 9 }, { 0, 0, 0, 0.25f, 0, 0, 0, 1 } },
    };
    for ( const Case& test : cases )
    {
        SpatialMix mix{ .channels = test.channels, .lowFrequencyChannel = test.channels >= 6 ? 3 : -1 };
        for ( const Math::Vector3& position : test.listeners )
            mix.listeners.push_back( { position } );
        EXPECT_THAT( mix.ComputeGains( test.position, DistanceCurveNull() ).value(),
            testing::Pointwise( testing::FloatNear( 1e-5f ), test.gains ) )
            << &test - cases;
    }
}

TEST( DistanceCurve, FollowsTheLawToWhereItEnds )
{
    ReportRecorder reports;
    DistanceCurveFactoryXAudio2 factory( 200 );
    const DistanceCurve& curve = *factory.GetCurve( 1, 1 );
    for ( const auto& [distance, gain] :
        { std::pair( 0.5f, 1.0f ), { 2.225f, 1 / 2.225f }, { 23.05f, 1 / 23.05f }, { 25.6f, 0 } } )
        EXPECT_NEAR( curve.Evaluate( distance ), gain, 1e-4f );
    EXPECT_EQ( factory.GetCurve( 1, 1 ), &curve );

    for ( const auto& [reference, rolloff] : { std::pair( 0.0f, 1.0f ), { 201, 1 }, { 1, 0 }, { NAN, 1 } } )
        EXPECT_EQ( factory.GetCurve( reference, rolloff ), nullptr );
    EXPECT_EQ( reports.TakeAssertions().size(), 4u );
}

TEST_F( Placing, ASoundHasItsGainsFromItsFirstSampleOn )
{
    const auto mono = Define( "mono.wav", MakeWav( Samples( 200, 16384 ) ) );
    const auto stereo = Define( "stereo.wav", MakeWav( Samples( 200, 16384 ), 2 ) );
    const auto odd = Define( "odd.wav", MakeWav( Samples( 200, 16384 ) ) );
    mono->referenceDistance = stereo->referenceDistance = 10;
    odd->rollOffFactor = 0;
    Open();
    const auto expect = [&]( const SharedPtr<SoundDef>& sound, float z, float left, float right )
    {
        library->PlayAt( sound, { 0, 0, z } );
        const Heard heard = Run( 2 );
        EXPECT_NEAR( heard.GetLeft(), left, 1e-3f ) << sound->name.GetString() << z;
        EXPECT_NEAR( heard.GetRight(), right, 1e-3f ) << sound->name.GetString() << z;
    };
    expect( mono, 10, 0, 0 );
    library->SetListeners( { AudioListener() } );
    for ( const auto& sound : { mono, stereo } )
    {
        expect( sound, 10, 0, 0.5f );
        expect( sound, -19.5f, 0.5f * 10 / 19.5f, 0 );
        expect( sound, 200, 0, 0 );
        expect( sound, 0.001f, 0.25f, 0.25f );
        expect( sound, 0, 0.25f, 0.25f );
    }
    expect( odd, 120, 0, 0.5f );
    EXPECT_EQ( reports.TakeAssertions().size(), 1u );
}

TEST_F( Placing, SoundsWithoutAPlaceFitTheSpeakers )
{
    const auto mono = Define( "mono.wav", MakeWav( { 16384 } ) ),
               stereo = Define( "stereo.wav", MakeWav( { 16384, 8192 }, 2 ) );
    const std::tuple<std::uint32_t, SharedPtr<SoundDef>, const char*, std::vector<float>> cases[] = {
        { 1, stereo, "sfx", { 0.375f } },
        { 6, stereo, "sfx", { 0.5f, 0.25f, 0, 0.75f, 0, 0 } },
        { 6, mono, "voiceover", { 0.146f, 0.146f, 0.5f, 0, 0, 0 } },
        { 12, mono, "music", { 0.5f, 0.5f, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0 } },
    };
    for ( const auto& [channels, sound, submix, speakers] : cases )
    {
        library.reset();
        audio.reset();
        Open( false, 9, { XAudio2::Drive::Hand, channels, cRate, channels > 2 } );
        library->Play( sound, 0, MakeShared<SoundGroupDef>( 0u, submix ) );
        library->Update( 0 );
        EXPECT_THAT( XAudio2::GetHost().Render( 1 ), testing::Pointwise( testing::FloatEq(), speakers ) );
    }
    EXPECT_THAT( reports.TakeLines(), Has( "Initializing XAudio2. Channels: 5.1; Sample rate: 48000Hz" ) );
}

} // namespace
