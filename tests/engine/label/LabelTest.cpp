#include <contrib/ogre/material/TestLibrary.h>
#include <engine/gui/GuiTest.h>

#include <support/TextForm.h>
#include <vorl/blueprint/Spawning.h>
#include <vorl/component/DatabaseComponent.h>
#include <vorl/concurrent/Executor.h>
#include <vorl/gui/definition/GuiImageDef.h>
#include <vorl/gui/text/GlyphAtlas.h>
#include <vorl/io/MemoryStream.h>
#include <vorl/label/GuiSystem.h>
#include <vorl/scene/CameraComponent.h>
#include <vorl/serialization/BinarySerializer.h>
#include <vorl/world/TransformComponent.h>
#include <vorl/world/TransformsSynchronizeSystem.h>

namespace
{

/// For the materials among the samples.
struct WithRenderingLibrary
{
    TestLibrary library;
};

/// A camera at the origin, for which a metre at a distance of 10 is 36 pixels. Pictures are 40 x 20.
struct Labels
    : WithRenderingLibrary
    , GuiTest
{
    Labels()
    {
        world.emplace();
        world->AddSystem<TransformsSynchronizeSystem>();
        system = &world->AddSystem<GuiSystem>();
        camera = Add( CameraComponent( { .group = "player", .fov = 1.5707964f } ), {} );
    }

    template<class Component>
    Entity Add( Component component, const Math::Vector3& position = { 10, 0, 0 } )
    {
        const Entity ent = world->CreateEntity();
        world->AddComponent( ent, std::move( component ) );
        world->AddComponent<TransformComponent>( ent );
        world->SetWorldTransform( ent, At( position ) );
        return ent;
    }

    static Math::Transform At( const Math::Vector3& position )
    {
        Math::Transform place;
        place.position = position;
        return place;
    }

    /// The box around all that the next frame draws.
    Optional<Box> Draw()
    {
        world->Update( 0.01f, GetInlineExecutor() );
        const auto list = Frame();
        Math::Aabb2 box;
        for ( const std::uint32_t index : list->indices )
            box = Unite( box, { list->vertices[index].position, list->vertices[index].position } );
        return list->runs.empty() ? std::nullopt : Optional( Round( box ) );
    }

    std::size_t CountScreens() { return gui.GetScene().GetScreens().size(); }

    static constexpr Box cMiddle{ 620, 350, 660, 370 };
    std::optional<World> world;
    GuiSystem* system;
    Entity camera;
};

} // namespace

TEST_F( Labels, StandWhereTheirEntitiesAreSeen )
{
    const GuiComponent plain{ .material = "a" }, clamped{ .material = "a", .mode = GUI_MODE_CLAMP };
    const GuiComponent inFrustum{ .material = "a", .clampInFrustum = true };

    const struct
    {
        const char* name;
        GuiComponent label;
        Math::Vector3 position;
        Optional<Box> expected;
    } cases[] = {
        { "ahead", plain, { 10, 0, 0 }, cMiddle },
        { "up and right", plain, { 10, 1, 2 }, Box{ 692, 314, 732, 334 } },
        { "partly out", plain, { 10, 0, 18 }, Box{ 1268, 350, 1308, 370 } },
        { "out", plain, { 10, 0, 19 }, {} },
        { "behind", plain, { -10, 0, 0 }, {} },
        { "too far", plain, { 200, 0, 0 }, {} },
        { "clamped", clamped, { 10, 0, 50 }, Box{ 1240, 350, 1280, 370 } },
        { "behind on the left", clamped, { -10, 0, -1 }, Box{ 0, 350, 40, 370 } },
        { "in the camera", clamped, {}, Box{ 620, 700, 660, 720 } },
        { "just in the frustum", inFrustum, { 10, 9.9f, 0 }, Box{ 620, 0, 660, 20 } },
        { "just out of it", inFrustum, { 10, 10.1f, 0 }, {} },
        { "aligned", { .material = "a", .scale{ 2, 3 }, .alignment = GuiAlignment::Bottom }, { 10, 0, 0 },
            Box{ 600, 300, 680, 360 } },
        { "invisible", { .material = "a", .visible = false }, { 10, 0, 0 }, {} },
        { "of another group", { .cameraGroup = "map", .material = "a" }, { 10, 0, 0 }, {} },
        { "empty", {}, { 10, 0, 0 }, {} },
    };

    for ( const auto& [name, label, position, expected] : cases )
    {
        const Entity ent = Add( label, position );
        EXPECT_EQ( Draw(), expected ) << name;
        world->RemoveEntity( ent );
    }
    EXPECT_THAT( reports.TakeAssertions(), testing::IsEmpty() );
}

TEST_F( Labels, FollowTheCameraAndTheirComponentBelowAllScreens )
{
    const GuiRootGroup* menu = &Open( "" );
    const Entity ent = Add( GuiComponent{ .material = "a", .order = 2 } );
    Draw();
    world->SetWorldTransform( camera, At( { 0, 1, 0 } ) );
    world->GetComponent<GuiComponent>( ent )->material = "b";
    const Entity lower = Add( GuiComponent{ .material = "c", .order = 1 } );
    ASSERT_EQ( Draw(), ( Box{ 620, 386, 660, 406 } ) );
    EXPECT_EQ( gui.GetDrawList()->runs.back().material, IdString( "b" ) );
    EXPECT_EQ( gui.GetScene().GetScreens().front().get(), system->FindScreen( lower ) );
    EXPECT_EQ( gui.GetScene().GetScreens().back().get(), menu );

    // One that is sorted anew goes on as it was.
    const GuiRootGroup* const label = system->FindScreen( ent );
    world->GetComponent<GuiComponent>( ent )->order = 0;
    Draw();
    EXPECT_EQ( system->FindScreen( ent ), label );
    EXPECT_EQ( gui.GetScene().GetScreens().front().get(), label );

    world->GetComponent<CameraComponent>( camera )->desc.active = false;
    EXPECT_EQ( Draw(), std::nullopt );
}

TEST_F( Labels, OfABlueprintShowEachTheirOwnDatabase )
{
    Write( "plate.gui", Unfold( "GUI { id plate; width 100; height 20; offset_y -5; layout {"
                                "hp { type text_line; bindings { content { model_field hp } } } } }" ) );
    Write( "plated.blueprint",
        Unfold( "EntityBlueprint { components { GuiDesc { def_name plate; use_database_component 1 } } }" ) );
    const Entity a = SpawnFromBlueprint( *world, "plated", At( { 10, 0, 0 } ) );
    const Entity b = SpawnFromBlueprint( *world, "plated", At( { 10, 0, 0 } ) );
    const auto show = [&]( Entity ent, int value )
    {
        world->GetOrCreateComponent<DatabaseComponent>( ent )->GetDatabase().Set( "hp", value );
        Draw();
    };
    show( a, 1 );
    show( b, 2 );
    show( a, 3 );
    ASSERT_TRUE( system->FindScreen( a ) && system->FindScreen( b ) );
    EXPECT_EQ( system->FindScreen( a )->Find<GuiTextLine>( "hp" )->GetShownText(), "3" );
    EXPECT_EQ( system->FindScreen( b )->Find<GuiTextLine>( "hp" )->GetShownText(), "2" );
    EXPECT_EQ( Round( system->FindScreen( a )->GetViewTransform().GetBounds( { 100, 20 } ) ),
        ( Box{ 590, 345, 690, 365 } ) );

    // Nothing has shown this one while it changed.
    Database& values = world->GetComponent<DatabaseComponent>( a )->GetDatabase();
    for ( const int gold : { 5, 6 } )
    {
        values.Set( "gold", gold );
        Draw();
    }
    auto& text = *system->FindScreen( a )->Find<GuiTextLine>( "hp" );
    text.SetText( "<$gold>" );
    Draw();
    EXPECT_EQ( text.GetShownText(), "6" );
}

TEST_F( Labels, GoWithTheirComponentButNotWhenItMovesOrACopyGoes )
{
    const Entity ent = Add( GuiComponent{ .material = "a" } );
    Add( GuiComponent{ .defName = "no_such_label" } );
    Draw();
    const std::weak_ptr<GuiItem> items = system->FindScreen( ent )->GetWeak();
    world->AddComponent<DatabaseComponent>( ent );
    const Entity copy = Add( *world->GetComponent<GuiComponent>( ent ) );
    Draw();
    EXPECT_EQ( CountScreens(), 2u );
    world->RemoveEntity( copy );
    EXPECT_EQ( Draw(), cMiddle );
    EXPECT_EQ( system->FindScreen( ent ), items.lock().get() );
    EXPECT_EQ( CountScreens(), 1u );

    world->RemoveComponents<GuiComponent>( ent );
    world->AddComponent( ent, GuiComponent{ .material = "a" } );
    EXPECT_EQ( Draw(), cMiddle );
    EXPECT_TRUE( items.expired() );
    world.reset();
    EXPECT_EQ( CountScreens(), 0u );
    EXPECT_THAT( reports.TakeAssertions(), testing::ElementsAre( testing::HasSubstr( "no_such_label" ) ) );
}

TEST_F( Labels, AreTheSameInALoadedWorld )
{
    const auto image = MakeShared<GuiImageDef>( "icon" );
    image->material = "a";
    Add( GuiComponent{ .def = image, .mode = GUI_MODE_CLAMP, .scale{ 2, 2 } }, { 10, 50, 0 } );
    Add( GuiComponent{ .material = "b", .alignment = GuiAlignment::TopLeft } );
    const Box both{ 600, 0, 680, 380 };
    EXPECT_EQ( Draw(), both );

    MemoryStream stream;
    BinarySerializer writer( stream, BinarySerializer::Mode::Writing );
    ASSERT_TRUE( world->Save( writer ) );
    Add( GuiComponent{ .material = "later" } );
    Draw();
    stream.Seek( 0, SeekOrigin::Start );
    BinarySerializer reader( stream, BinarySerializer::Mode::Reading );
    ASSERT_TRUE( world->Load( reader ) );
    EXPECT_EQ( Draw(), both );
    EXPECT_EQ( CountScreens(), 2u );
}

TEST_F( Labels, ShowOnlyWhileBothTheirDatabaseAndTheViewAllowIt )
{
    Write( "alarm.gui",
        Unfold( "GUI { id alarm; width 40; height 20; visible 0; bindings { visible { model_field on } }"
                "layout { icon { type image; material a } } }" ) );
    const Entity ent = Add( GuiComponent{ .defName = "alarm", .useDatabaseComponent = true } );
    EXPECT_EQ( Draw(), std::nullopt );
    const auto draw = [&]( int on, float distance )
    {
        world->GetOrCreateComponent<DatabaseComponent>( ent )->GetDatabase().Set( "on", on );
        world->SetWorldTransform( ent, At( { distance, 0, 0 } ) );
        return Draw();
    };
    EXPECT_EQ( draw( 0, -10 ), std::nullopt );
    EXPECT_EQ( draw( 1, -10 ), std::nullopt );
    EXPECT_EQ( draw( 1, 10 ), cMiddle );
    EXPECT_EQ( draw( 0, 10 ), std::nullopt );
    EXPECT_EQ( draw( 0, -10 ), std::nullopt );
    EXPECT_EQ( draw( 0, 10 ), std::nullopt );
}

TEST_F( Labels, NeverShowWhatTheirDatabaseHidesFromTheStart )
{
    Write( "fading_icon.gui",
        Unfold( "GUI { id fading; width 40; height 20; layout { icon { type image; material a;"
                "bindings { visible { model_field on } } scripts { OnHide { wait 1 } } } } }" ) );
    const Entity ent = Add( GuiComponent{ .defName = "fading_icon", .useDatabaseComponent = true } );
    world->GetOrCreateComponent<DatabaseComponent>( ent )->GetDatabase().Set( "on", 0 );
    EXPECT_EQ( Draw(), std::nullopt );
}

TEST_F( Labels, FollowTheirEntitiesWhileTheyFadeOut )
{
    Write( "fading.gui", Unfold( "GUI { id fading; width 40; height 20; scripts { OnHide { wait 1 } }"
                                 "layout { icon { type image; material a } } }" ) );
    const Entity ent = Add( GuiComponent{ .defName = "fading" } );
    EXPECT_EQ( Draw(), cMiddle );
    world->GetComponent<GuiComponent>( ent )->visible = false;
    world->SetWorldTransform( ent, At( { 10, 1, 0 } ) );
    EXPECT_EQ( Draw(), ( Box{ 620, 314, 660, 334 } ) );
    world->SetWorldTransform( ent, At( { -10, 0, 0 } ) );
    EXPECT_GT( Draw().value()[1], 720 );
}

TEST_F( Labels, HaveSharpTextAtEveryScale )
{
    Write( "letter.gui",
        Unfold( "GUI { id letter; width 40; height 20; layout { text { type text_line; content H } } }" ) );
    const Entity ent = Add( GuiComponent{ .defName = "letter" } );
    for ( const float scale : { 3.0f, 2.0f } )
    {
        world->GetComponent<GuiComponent>( ent )->scale = Vector2( scale );
        Draw();
        const auto& corners = gui.GetDrawList()->vertices;
        ASSERT_EQ( corners.size(), 4u );
        EXPECT_NEAR( ( corners[2].uv.y - corners[0].uv.y ) * GlyphPage::cSize,
            corners[2].position.y - corners[0].position.y, 0.1 );
    }
}

TEST_F( Labels, AreNotTakenForAScreenOfTheGame )
{
    Add( GuiComponent{ .material = "a" } );
    Draw();
    EXPECT_FALSE( gui.CloseScreen( "label" ) );
}

TEST_F( Labels, FollowTheirFileUnlessItIsBroken )
{
    const auto edit = [&]( const std::string& width )
    {
        Write( "edited.gui", Unfold( "GUI { id edited; " + width +
                                     "; height 20; layout { icon { type image; material a } } }" ) );
    };
    edit( "no_width 1" );
    Add( GuiComponent{ .defName = "edited" } );
    EXPECT_EQ( Draw(), std::nullopt );
    edit( "width 40" );
    EXPECT_TRUE( Eventually( [&] { return Draw() == cMiddle; } ) );
    const Box wide{ 590, 350, 630, 370 };
    edit( "width 100" );
    EXPECT_TRUE( Eventually( [&] { return Draw() == wide; } ) );

    EXPECT_FALSE( reports.TakeAssertions().empty() );
    edit( "no_width 1" );
    EXPECT_TRUE( Eventually(
        [&]
        {
            return testing::Value(
                reports.TakeAssertions(), testing::Contains( testing::HasSubstr( "data is broken" ) ) );
        } ) );
    ResourceManager::Instance()->LoadLatest( "edited", GetTypeHash<GuiFile>() );
    EXPECT_EQ( Draw(), wide );
    reports.TakeAssertions();
}

TEST_F( Labels, ComeWithTheirFile )
{
    Add( GuiComponent{ .defName = "late" } );
    EXPECT_EQ( Draw(), std::nullopt );
    EXPECT_FALSE( reports.TakeAssertions().empty() );
    Write( "late.gui",
        Unfold( "GUI { id late; width 40; height 20; layout { icon { type image; material a } } }" ) );
    EXPECT_TRUE( Eventually( [&] { return Draw() == cMiddle; } ) );
}

TEST( GuiDesc, StoresModeAndAlignmentByName )
{
    EXPECT_EQ( StoredText( GuiDesc(), "mode" ), "normal" );
    EXPECT_EQ( StoredText( FromText<GuiDesc>( "order 1" ), "alignment" ), "center" );
    EXPECT_EQ( FromText<GuiDesc>( "mode clamp" ).mode, GUI_MODE_CLAMP );
    EXPECT_EQ( FromText<GuiDesc>( "mode Clamp" ).mode, GUI_MODE_NORMAL );
    EXPECT_EQ( FromText<GuiDesc>( "alignment bottom_left" ).alignment, GuiAlignment::BottomLeft );
    EXPECT_EQ( FromText<GuiDesc>( "alignment nowhere" ).alignment, GuiAlignment::TopLeft );
}
