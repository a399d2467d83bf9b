#include <gtest/gtest.h>

#include <support/ReportRecorder.h>
#include <vorl/skeleton/Skeleton.h>

namespace Vorl
{
namespace
{

/// An animation with poses at the given times.
SkeletalAnim MakeAnimation( std::initializer_list<float> times, float length )
{
    Vector<AnimKeyFrame> keyFrames;
    for ( const float time : times )
        keyFrames.push_back( { time, Vector<Math::Transform>( 1, { {}, { time, 0, 0 } } ) } );
    return SkeletalAnim( "walk", length, std::move( keyFrames ) );
}

TEST( SkeletalAnim, FindsThePosesAroundATime )
{
    struct
    {
        float time, previous, next, weight;
    } const cases[] = {
        { 0.5f, 0, 1, 0.5f },
        { 1, 1, 2, 0 },
        { 2, 2, 2, 0 },
        { 5, 2, 2, 0 },
        { -1, 0, 1, 0 },
    };

    const SkeletalAnim animation = MakeAnimation( { 0, 1, 2 }, 2 );
    for ( const auto& expected : cases )
    {
        const SkeletalAnim::Sample sample = animation.FindKeyFrames( expected.time );
        EXPECT_EQ( ( *sample.previous )[0].position.x, expected.previous ) << expected.time;
        EXPECT_EQ( ( *sample.next )[0].position.x, expected.next ) << expected.time;
        EXPECT_EQ( sample.weight, expected.weight ) << expected.time;
    }
}

TEST( SkeletalAnim, BeforeTheFirstPoseThereIsOnlyThatOne )
{
    ReportRecorder reports;
    const SkeletalAnim animation = MakeAnimation( { 1, 2 }, 2 );
    const SkeletalAnim::Sample sample = animation.FindKeyFrames( 0.5f );
    EXPECT_EQ( reports.TakeAssertions(), Texts{ "it != m_keyFrames.begin()" } );
    EXPECT_EQ( ( *sample.previous )[0].position.x, 1 );
    EXPECT_EQ( sample.next, sample.previous );
    EXPECT_EQ( sample.weight, 0 );
}

TEST( SkeletalAnim, FiresEventsOfAWindowThatMayGoPastTheEnd )
{
    const SkeletalAnim animation( "walk", 2, {},
        { { "steps", { { 0.2f, "a" }, { 1.0f, "b" }, { 1.8f, "c" } } }, { "sounds", { { 1.9f, "d" } } } } );
    const auto fire = [&]( float from, float to )
    {
        std::string fired;
        animation.FireEvents( from, to,
            [&]( const AnimEventTrack&, const AnimEvent& event ) { fired += event.m_name.c_str(); } );
        return fired;
    };
    EXPECT_EQ( fire( 0, 1 ), "ab" );
    EXPECT_EQ( fire( 1.5f, 2.5f ), "cda" );
    EXPECT_EQ( fire( 4, 5.5f ), "ab" );
    EXPECT_EQ( fire( 1, 1 ), "" );
}

TEST( BoneTable, FindsBonesByName )
{
    const BoneTable table( { { "hip", {} }, { "knee", "hip" } } );
    EXPECT_EQ( table.FindBoneIndex( IdString( "knee" ).GetHash() ), 1 );
    EXPECT_EQ( table.FindBoneIndex( IdString( "ear" ).GetHash() ), -1 );
    EXPECT_EQ( BoneTable().FindBoneIndex( 0 ), -1 );
}

} // namespace
} // namespace Vorl
