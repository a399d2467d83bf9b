#include "Session.h"

#include <set>

#include <support/WholeFiles.h>
#include <vorl/animation/AnimationGraphComponent.h>
#include <vorl/animation/AnimationRuntimeGraph.h>
#include <vorl/component/IdComponent.h>
#include <vorl/gui/GuiManager.h>
#include <vorl/gui/item/GuiTextLine.h>
#include <vorl/label/GuiSystem.h>

using namespace Vorl;
using namespace Pads;
using namespace testing;

namespace
{

void Replace( const std::string& path, const std::string& text, const std::string& by )
{
    std::string bytes = ReadWholeFile( path );
    ASSERT_THAT( bytes, HasSubstr( text ) );
    WriteWholeFile( path, bytes.replace( bytes.find( text ), text.size(), by ) );
}

/// Something of each draw of a surface.
template<class Function>
auto Collect( Session& game, Function function )
{
    std::set<std::invoke_result_t<Function, const Gpu::Work&>> found;
    for ( const Gpu::Work& draw : game.Watch() )
        if ( Uses( draw, "Paint" ) || Uses( draw, "PaintGrass" ) || Uses( draw, "PaintWood" ) )
            found.insert( function( draw ) );
    return found;
}

std::set<std::size_t> GetIndexCounts( Session& game )
{
    return Collect( game, []( const Gpu::Work& draw ) { return draw.indices.size(); } );
}

std::set<float> GetReds( Session& game )
{
    return Collect( game,
        []( const Gpu::Work& draw ) { return draw.Get( "Constants", Gpu::Stage::Pixel ).As<float>()[0]; } );
}

UtfString GetAnimation( Session& game )
{
    const auto& graph =
        *game.GetWorld().GetComponent<const AnimationGraphComponent>( game.FindNamed( "player" ) )->running;
    return graph.FindLayer( "base" )->GetCurrentState()->node->GetName();
}

UtfString ReadNameTag( Session& game )
{
    GuiRootGroup* const tag =
        game.GetWorld().FindSystem<GuiSystem>()->FindScreen( game.FindNamed( "player" ) );
    return tag ? tag->Find<GuiTextLine>( "text" )->GetShownText() : "";
}

/// Whether a new shot leaves an impact of that name.
bool ShotLeaves( Session& game, const char* name )
{
    const auto count = [&]
    {
        std::size_t found = 0;
        game.GetWorld().Visit<const IdComponent>(
            [&]( Entity, const IdComponent& id ) { found += id.GetName() == name; } );
        return found;
    };
    const std::size_t before = count();
    game.Press( XINPUT_GAMEPAD_A );
    return count() > before;
}

} // namespace

TEST_P( WholeGame, EditedFilesTakeEffectAndBrokenOnesDoNot )
{
    Play(
        [&]( Session& game )
        {
            game.Play();
            game.Wait( 25 );
            // The wreck would dissolve while shots are counted, and take those that have hit it along.
            game.Press( XINPUT_GAMEPAD_A );
            ASSERT_TRUE( game.WaitUntil( [&] { return !game.FindNamed( "wreck" ).IsValid(); } ) );
            const std::set<std::size_t> indexCounts = GetIndexCounts( game );
            const struct
            {
                std::string file;
                std::string text; ///< empty for the whole file
                std::string by;
                std::function<bool()> isInEffect;
            } edits[] = {
                { "models/yard_ground.mesh", "", ReadWholeFile( data + "models/crate.mesh" ),
                    [&]
                    {
                        const std::set<std::size_t> now = GetIndexCounts( game );
                        return now.size() + 1 == indexCounts.size() && !now.contains( *indexCounts.rbegin() );
                    } },
                { "materials/yard.material", "diffuse 0.7", "diffuse 0.125",
                    [&] { return GetReds( game ).contains( 0.125f ); } },
                { "materials/surfaces.program", "param_named_auto colour surface_diffuse_colour",
                    "param_named colour float4 0.25 0 0 1",
                    [&] { return GetReds( game ) == std::set{ 0.25f }; } },
                { "effects/impact.blueprint", "SoundComponent",
                    "IdComponent\n{\nname \"edited\"\n}\nSoundComponent",
                    [&] { return ShotLeaves( game, "edited" ); } },
                { "player/player.animation_graph", "\"standing\"", "\"resting\"",
                    [&] { return GetAnimation( game ) == "resting"; } },
                { "player/player.lua", "function Watch()",
                    "function Watch() database:SetInt( \"steps\", 700 )",
                    [&] { return ReadNameTag( game ) == "700 steps"; } },
                { "screens/name_tag.gui", "content \"steps\"", "content \"title\"",
                    [&] { return ReadNameTag( game ) == "The yard"; } },
                { "screens/localizations.csv", "The yard", "The garden",
                    [&] { return ReadNameTag( game ) == "The garden"; } },
                { "materials/paint.hlsl", "float4 colour;", "float4 unused; float4 colour;",
                    [&] { return GetReds( game ) == std::set{ 0.0f }; } },
            };
            for ( const auto& [file, text, by, isInEffect] : edits )
            {
                SCOPED_TRACE( file );
                EXPECT_FALSE( isInEffect() );
                text.empty() ? WriteWholeFile( data + file, by ) : Replace( data + file, text, by );
                EXPECT_TRUE( game.WaitUntil( isInEffect ) );
                EXPECT_THAT( reports.TakeAssertions(), IsEmpty() );

                const std::string whole = ReadWholeFile( data + file );
                WriteWholeFile( data + file, whole.substr( 0, whole.size() / 2 ) + "\n\"{" );
                const std::string name = std::filesystem::path( file ).filename();
                EXPECT_TRUE( game.WaitUntil(
                    [&] { return Value( reports.TakeAssertions(), Contains( HasSubstr( name ) ) ); } ) );
                game.Wait( 10 );
                EXPECT_TRUE( isInEffect() );
            }
        } );
    // The last file holds several programs, each of which is reported in its own time.
    EXPECT_THAT( reports.TakeAssertions(), Each( AnyOf( HasSubstr( "shader" ), HasSubstr( "is broken" ) ) ) );
}

TEST_P( WholeGame, TheMenuFollowsItsFileAndStillWorks )
{
    Play(
        [&]( Session& game )
        {
            const auto readTitle = [] {
                return GuiManager::Instance()
                    ->FindScreen( "menu" )
                    ->Find<GuiTextLine>( "title" )
                    ->GetShownText();
            };
            Replace( data + "screens/menu.gui", "content \"title\"", "content \"quit\"" );
            EXPECT_TRUE( game.WaitUntil( [&] { return readTitle() == "Quit"; } ) );
            game.Press( XINPUT_GAMEPAD_A );
            EXPECT_TRUE( game.FindNamed( "player" ).IsValid() );
        } );
}

TEST_P( WholeGame, EveryKeyOfItsDataMeansSomething )
{
    Play(
        [&]( Session& game )
        {
            game.Play();
            game.Wait( 60 );
            game.Press( XINPUT_GAMEPAD_A );
            game.Wait( 10 );
        } );
    const Texts lines = reports.TakeLines();
    EXPECT_THAT( lines, Each( Not( HasSubstr( "means nothing" ) ) ) );
    for ( const auto& file : std::filesystem::recursive_directory_iterator( data ) )
        if ( file.path().extension() == ".blueprint" )
        {
            EXPECT_THAT( lines, Contains( "Loaded EntityBlueprint '" + file.path().stem().string() + "'" ) );
        }
}
