#include "GuiTest.h"

#include <set>

#include <vorl/perf/Profiler.h>

namespace
{

struct GuiAnimationTest : GuiTest
{
    /// Plays keyframes on a new image.
    SharedPtr<GuiAnimation> Play( const std::string& keyframes, const GuiAnimationInfo& info )
    {
        item = Open( "a { type image; animations { it {" + keyframes + "} } }" ).FindChild( "a" );
        return system.StartAnimation( *item->GetAnimations()->Find( "it" ), *item, info );
    }

    /// A screen whose "panel" has the group "go", of sound members and others.
    GuiRootGroup& OpenGroup()
    {
        const std::string moves = "type quad; animations { panel@go {" + slide + "} }";
        return Open( "panel { type group; animations { this@go {" + slide + "} } inner {" + moves + "}" +
                     "AnimationGroups { go { nobody; bare; still; this; inner; other.far } } }" +
                     "other { type group; far {" + moves + "} } bare { type quad }" +
                     "still { type quad; animations { panel@go { 0 { offset_x 5 } } } }" );
    }

    const std::string slide = "0 { offset_x 0 } 30 { offset_x 10 }";
    GuiAnimationsSystem& system = gui.GetScene().GetAnimationsSystem();
    GuiItem* item = nullptr;
};

} // namespace

TEST_F( GuiAnimationTest, PlaysAsItsParametersSay )
{
    struct Case
    {
        const char* name;
        std::string keyframes;
        GuiAnimationInfo info;
        float step;
        std::vector<float> offsets; ///< at the start, and after each step
        bool ends;
    };

    const std::string late = "15 { offset_x 4 } 30 { offset_x 8 }";
    const Case cases[] = { { "once", slide, { .loop = 1 }, 0.5, { 0, 5, 10, 10 }, true },
        { "slowly", slide, { .loop = 1, .multiplier = 2 }, 0.5, { 0, 2.5, 5 }, false },
        { "and back", slide, { .loop = 1, .stay_at_end = false }, 0.75, { 0, 7.5, 0 }, true },
        { "never", late, { .loop = 0, .reverse = true }, 0.5, { 0 }, true },
        { "twice", slide, { .loop = 2 }, 0.75, { 0, 7.5, 0, 7.5, 10 }, true },
        { "reversed", slide, { .loop = 2, .reverse = true }, 0.75, { 10, 2.5, 10, 2.5, 0 }, true },
        { "endless", slide, {}, 0.625, { 0, 6.25, 0, 8.75 }, false },
        { "endless, reversed", slide, { .reverse = true }, 0.625, { 10, 3.75, 10, 1.25 }, false },
        { "late first keyframe", late, { .loop = 2 }, 0.375, { 0, 0, 6, 4 }, false },
        { "far shorter than a frame", slide, { .multiplier = 1e-30f }, 1, { 0, 0, 0 }, false },
        { "of no length", slide, { .multiplier = 0 }, 1, { 10, 10, 10 }, false } };
    for ( const Case& each : cases )
    {
        SCOPED_TRACE( each.name );
        const auto animation = Play( each.keyframes, each.info );
        std::vector<float> offsets{ item->GetAnimated().offset.x };
        while ( offsets.size() < each.offsets.size() )
        {
            EXPECT_FALSE( animation->IsComplete() );
            Frame( each.step );
            offsets.push_back( item->GetAnimated().offset.x );
        }
        EXPECT_EQ( offsets, each.offsets );
        EXPECT_EQ( animation->IsComplete(), each.ends );
    }
}

TEST_F( GuiAnimationTest, RandomStartsLieWithinThePlay )
{
    std::set<float> offsets;
    for ( int i = 0; i < 20; ++i )
    {
        Play( "0 { offset_x 1 } 30 { offset_x 9 }", { .random_start = true, .multiplier = 3 } );
        offsets.insert( item->GetAnimated().offset.x );
    }
    EXPECT_GT( offsets.size(), 10u );
    EXPECT_GE( *offsets.begin(), 0.999f );
    EXPECT_LE( *offsets.rbegin(), 9.001f );
}

TEST_F( GuiAnimationTest, ChannelsAreBlendedAndDrawn )
{
    Play( "0 { alpha 0 } 30 { scale_x 3; offset_y 8; texture 3; alpha -1; mask a }", {} );
    Frame( 0.49f );
    EXPECT_EQ( GetRuns( item ).at( 0 ).frame, 1 );
    Frame( 0.01f );
    EXPECT_EQ( GetRuns( item ).at( 0 ).frame, 2 );
    EXPECT_EQ( GetDrawnBox( item ), ( Box{ 0, 4, 80, 24 } ) );
    EXPECT_NEAR( item->GetAnimated().alpha, -0.5, 1e-5 );

    // Keyframes have an alpha of 1 unless they say otherwise, but it counts only with the mask.
    Play( "0 { rotation 0 } 30 { rotation 90 }", { .loop = 2 } );
    for ( const float rotation : { 67.5f, 0.0f, 67.5f, 90.0f } )
    {
        Frame( 0.75f );
        EXPECT_EQ( item->GetAnimated().rotation, rotation );
        EXPECT_EQ( item->GetAnimated().alpha, 0 );
    }
}

TEST_F( GuiAnimationTest, GroupsPlayTheirSoundMembersAndLeaveWithTheLast )
{
    GuiRootGroup& screen = OpenGroup();
    GuiItem& panel = *screen.FindChild( "panel" );
    const std::weak_ptr group = panel.StartAnimationGroup( *panel.FindAnimationGroup( "go" ), {} );
    Frame( 0.5f );
    for ( const char* path : { "panel", "panel.inner", "other.far" } )
        EXPECT_EQ( screen.FindItemByPath( path )->GetAnimated().offset.x, 5 ) << path;
    EXPECT_EQ( screen.FindChild( "still" )->GetAnimated().offset.x, 0 );

    screen.RemoveChild( panel );
    Frame( 0.25f );
    EXPECT_EQ( screen.FindItemByPath( "other.far" )->GetAnimated().offset.x, 7.5 );
    EXPECT_FALSE( group.expired() );

    const auto held = screen.FindItemByPath( "other.far" )->shared_from_this();
    gui.GetScene().Remove( *held );
    Frame();
    EXPECT_TRUE( group.expired() );
    EXPECT_TRUE( system.IsIdle() );
}

TEST_F( GuiAnimationTest, StartsAndUpdatesAreZonesOfTheProfiler )
{
    struct Zones : ProfilerPlugin
    {
        void BeginZone( const ProfilerZone& zone ) override
        {
            if ( std::string_view( zone.name ).starts_with( "GUI." ) )
                names.insert( zone.name );
        }

        void EndZone( const ProfilerZone& ) override {}

        std::set<std::string> names;
    } zones;

    GuiItem& panel = *OpenGroup().FindChild( "panel" );
    Profiler::Instance()->AddPlugin( &zones );
    panel.StartAnimationGroup( *panel.FindAnimationGroup( "go" ), {} );
    Profiler::Instance()->RemovePlugin( &zones );
    EXPECT_THAT( zones.names,
        testing::ElementsAre( "GUI.GuiAnimation.Update", "GUI.GuiAnimationsSystem.StartAnimation",
            "GUI.GuiAnimationsSystem.StartGroupAnimation" ) );
}
