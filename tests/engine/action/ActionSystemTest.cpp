#include <vorl/action/ActionSystem.h>

#include <engine/blueprint/BlueprintTest.h>
#include <platform/pads/Host.h>
#include <platform/win32/Host.h>
#include <platform/win32/Keyboard.h>

#include <vorl/action/ActionMapResource.h>
#include <vorl/action/ActionStacks.h>
#include <vorl/action/FreeLookCameraActionMapper.h>
#include <vorl/action/TwinStickShooterActionMapper.h>
#include <vorl/application/ApplicationWin32.h>
#include <vorl/input/InputCodes.h>
#include <vorl/input/InputContext.h>
#include <vorl/serialization/TextSerializer.h>
#include <vorl/world/World.h>

using namespace Vorl;
using testing::HasSubstr;

namespace
{

constexpr std::uint32_t cPlain = 0xF221FEAE, cFreeLook = 0xE7A8C278, cTwinStick = 0x297C3F90;

struct ActionSystemTest : BlueprintTest
{
    ActionSystemTest()
    {
        InitTaskScheduler();
        world.AddSystem<ActionSystem>();
    }

    ~ActionSystemTest() override { ShutdownTaskScheduler(); }

    Entity Add( Vector<ActionMapperInfo> mappers )
    {
        ActionComponent actions;
        actions.mappers = std::move( mappers );
        const Entity ent = world.CreateEntity();
        world.AddComponent( ent, std::move( actions ) );
        world.Update( 0 );
        return ent;
    }

    InputContext input;
    ActionStacks stacks;
    SharedPtr<ActionMapperStack> stack = GetActionMapperStack( "" );
    World world;
};

} // namespace

TEST_F( ActionSystemTest, MappersStayAsLongAsAnEntityWantsThem )
{
    const Entity first = Add( { { "camera", cFreeLook }, { "nonsense", 0x4BAA2F1A } } );
    EXPECT_THAT( reports.TakeAssertions(), testing::ElementsAre( HasSubstr( "`nonsense`" ) ) );
    const ActionMapper* camera = stack->FindMapper( "camera" );
    ASSERT_TRUE( dynamic_cast<const FreeLookCameraActionMapper*>( camera ) );
    const Entity second = Add( { { "camera", cFreeLook }, { "shooter", cTwinStick } } );
    EXPECT_FALSE( world.GetComponent<ActionComponent>( second )->mappers[0].owner );

    world.AddComponent<Points>( first );
    static_cast<void>( ActionComponent( *world.GetComponent<ActionComponent>( first ) ) );
    EXPECT_EQ( stack->FindMapper( "camera" ), camera );
    world.RemoveEntity( first );
    EXPECT_FALSE( stack->FindMapper( "camera" ) );
    world.Update( 0 );
    EXPECT_TRUE( stack->FindMapper( "camera" ) );

    PTree saved;
    TextSerializer writer( saved, SerializationArchive::Mode::Writing );
    ASSERT_TRUE( world.Save( writer ) );
    world.RemoveEntity( second );
    EXPECT_FALSE( stack->FindMapper( "shooter" ) );
    TextSerializer reader( saved );
    ASSERT_TRUE( world.Load( reader ) );
    world.Update( 0 );
    EXPECT_TRUE( world.GetComponent<ActionComponent>( second )->FindMapper( "shooter" ) );
}

TEST_F( ActionSystemTest, AMapperThatIsListedLaterIsAddedToo )
{
    const Entity ent = Add( { { "camera", cFreeLook } } );
    world.GetComponent<ActionComponent>( ent )->mappers.push_back( { "shooter", cTwinStick } );
    world.Update( 0 );
    EXPECT_TRUE( stack->FindMapper( "shooter" ) );
    world.RemoveEntity( ent );
    EXPECT_FALSE( stack->FindMapper( "camera" ) || stack->FindMapper( "shooter" ) );
}

TEST_F( ActionSystemTest, AFaultyActionMapIsReportedAndUsedForTheRest )
{
    Write<ActionMapResource>( "walking", R"(ActionMapResource
{
    trigger_to_action_map
    {
        Pair_int_String
        {
            key 1
            value "fire"
        }
    }
    mouse_axis_action_names
    {
        String "turn"
    }
    composite_action_map
    {
        CompositePair
        {
            name "empty"
        }
        CompositePair
        {
            name "hen"
            compositeAction
            {
                CompositeBinaryAction
                {
                    action "egg"
                }
            }
        }
        CompositePair
        {
            name "egg"
            compositeAction
            {
                CompositeNegateAction
                {
                    action "hen"
                }
            }
        }
    }
}
)",
        ".action_map" );
    Add( { { "walking", cPlain }, { "missing", cPlain } } );
    for ( int frame = 0; frame < 2; ++frame )
    {
        input.Dispatch( MouseMoveEvent{ 0, 0, 0.25f, 0.5f } );
        input.Dispatch( TriggerEvent{ { INPUT_DEVICE_PAD }, PAD_RIGHT, 0.75f } );
        stacks.Update( 0 );
        world.Update( 0 );
    }
    EXPECT_THAT( reports.TakeAssertions(), testing::UnorderedElementsAre( HasSubstr( "`empty`" ),
                                               HasSubstr( "'missing'" ), HasSubstr( "ring: `hen` `egg`" ) ) );
    EXPECT_THAT( reports.TakeLines(), testing::Contains( HasSubstr( "names 1 axes" ) ) );
    const ActionMapper* walking = stack->FindMapper( "walking" );
    ASSERT_TRUE( walking );
    EXPECT_EQ( walking->GetValue( "turn" ), 0.25f );
    EXPECT_EQ( walking->GetValue( "fire" ), 0.75f );
}

TEST_F( ActionSystemTest, AStickAtRestLeavesTheCameraToTheMouse )
{
    const auto camera = MakeShared<FreeLookCameraActionMapper>();
    stack->AddMapper( "camera", camera );
    input.DispatchKey( { INPUT_DEVICE_KEYBOARD }, Win32::VK_LMENU, true );
    const std::pair<float, float> cases[] = { { 0.19f, 0.0625f }, { -0.5f, -0.5f }, { -0.1f, 0.0625f } };
    for ( const auto& [deflection, expected] : cases )
    {
        input.Dispatch( StickEvent{ { INPUT_DEVICE_PAD }, PAD_RIGHT, deflection, 0 } );
        input.Dispatch( MouseMoveEvent{ 0, 0, 0.0625f, 0 } );
        stacks.Update( 0 );
        EXPECT_EQ( camera->GetValue( "left_right" ), expected ) << deflection;
    }
}

TEST_F( ActionSystemTest, TheCameraPansWhileTheMiddleButtonIsHeld )
{
    const auto camera = MakeShared<FreeLookCameraActionMapper>();
    stack->AddMapper( "camera", camera );
    input.DispatchKey( { INPUT_DEVICE_MOUSE }, MOUSE_MIDDLE, true );
    for ( const float expected : { -0.375f, -0.75f, -1.0f, 0.0f } )
    {
        if ( expected == 0 )
            input.DispatchKey( { INPUT_DEVICE_MOUSE }, MOUSE_MIDDLE, false );
        input.Dispatch( MouseMoveEvent{ 0, 0, 0.375f, 0 } );
        stacks.Update( 0 );
        EXPECT_EQ( camera->GetPanningOffset().x, expected );
    }
}

TEST( Game, WalksByKeysAndPadsUntilAMenuOpensOrThePadGoes )
{
    struct Game final : ApplicationWin32
    {
        using ApplicationWin32::ApplicationWin32;

        void PreRun() override
        {
            CreateAppWindow( "Game" );
            GetActionMapperStack( "player" )->AddMapper( "walking", walking );
            menu->SetStickAction( "scroll", PAD_LEFT, 1 );
        }

        void OnFrame( float ) override
        {
            speeds->push_back( walking->GetValue( "move_forward_backward" ) );
            switch ( speeds->size() )
            {
            case 1:
                return Win32::GetHost().PressKey( 'W' );
            case 2:
                Win32::GetHost().ReleaseKey( 'W' );
                Pads::GetHost().PlugXInput( 1 ).state.sticks[0].y = -32768;
                return;
            case 3:
                return GetActionMapperStack( "" )->AddMapper( "menu", menu, ACTION_LAYER_MENU );
            case 4:
                return GetActionMapperStack( "" )->RemoveMapper( "menu" );
            case 5:
                return Pads::GetHost().UnplugXInput( 1 );
            default:
                return RequestExit();
            }
        }

        SharedPtr<ActionMapper> walking = MakeShared<TwinStickShooterActionMapper>();
        SharedPtr<ActionMapper> menu = MakeShared<ActionMapper>();
        std::vector<float>* speeds = nullptr;
    };

    const TemporaryFolder home;
    setenv( "HOME", ( home / "" ).c_str(), true );
    const ReportRecorder reports;
    Win32::GetHost().Reset();
    const Pads::Joystick& early = Pads::GetHost().PlugJoystick( 7, {} );
    std::vector<float> speeds;
    auto game = MakeUnique<Game>( ApplicationDesc{ "Game" } );
    game->speeds = &speeds;
    RunApplication( std::move( game ), {} );
    EXPECT_THAT( speeds, testing::ElementsAre( 0, 1, -1, 0, -1, 0 ) );
    EXPECT_TRUE( early.window ) << "a pad that is there before the window is set up with it";
    Pads::GetHost().Reset();
}
