#include <gmock/gmock.h>
#include <support/ReportRecorder.h>

#include <vorl/action/ActionStacks.h>
#include <vorl/input/InputCodes.h>
#include <vorl/input/InputContext.h>

using namespace Vorl;

namespace
{

constexpr ControllerId cKeys{ INPUT_DEVICE_KEYBOARD }, cPad{ INPUT_DEVICE_PAD, 0 },
    cOtherPad{ INPUT_DEVICE_PAD, 1 };

struct ActionMapperStackTest : testing::Test
{
    /// One in which the left stick, S and W drive "walk", and the mouse other actions.
    static SharedPtr<ActionMapper> Add( const char* player, const char* name, int layer = ACTION_LAYER_GAME )
    {
        const auto mapper = MakeShared<ActionMapper>();
        mapper->AddKeyAxis( "walk", 'S', 'W' );
        mapper->SetStickAction( "walk", PAD_LEFT, 1 );
        mapper->AddKeyAction( "open", MOUSE_DOUBLE_CLICK );
        mapper->SetMouseAxisAction( "turn", 0 );
        mapper->SetMouseAbsoluteAction( "aim", 0 );
        mapper->SetMouseWheelAction( "zoom" );
        GetActionMapperStack( player )->AddMapper( name, mapper, layer );
        return mapper;
    }

    /// A frame with these events; answers the game's "walk".
    float Frame( std::initializer_list<InputEvent> events = {} )
    {
        for ( const InputEvent& event : events )
            input.Dispatch( event );
        stacks.Update( 0.01f );
        return game->GetValue( "walk" );
    }

    ReportRecorder reports;
    InputContext input;
    ActionStacks stacks;
    SharedPtr<ActionMapper> game = Add( "one", "game" );
};

} // namespace

TEST_F( ActionMapperStackTest, TheStrongestSourceCountsAndOfEqualsTheLast )
{
    EXPECT_EQ( Frame( { StickEvent{ cPad, 0, 0, 0.5f }, StickEvent{ cOtherPad, 0, 0, 0.01f } } ), 0.5f );
    EXPECT_EQ( Frame( { KeyDownEvent{ cKeys, 'W' }, KeyDownEvent{ cKeys, 'S' } } ), -1 );
    EXPECT_EQ( Frame(), -1 );
    EXPECT_FALSE( game->HasActionChanged( "walk" ) );
    EXPECT_EQ( Frame( { KeyUpEvent{ cKeys, 'S' } } ), 1 );
    EXPECT_TRUE( game->HasActionChanged( "walk" ) );
    EXPECT_EQ( Frame( { KeyUpEvent{ cKeys, 'W' }, StickEvent{ cPad, 0, 0, 0 } } ), 0.01f );

    GetActionMapperStack( "one" )->SetControllers( { cPad } );
    EXPECT_EQ( Frame( { KeyDownEvent{ cKeys, 'W' } } ), 0 );
    GetActionMapperStack( "one" )->SetValueHook(
        []( ActionMapper*, UtfStringView, float& value ) { return value *= -1, true; } );
    EXPECT_EQ( Frame( { StickEvent{ cPad, 0, 0, 1 } } ), -1 );
    EXPECT_EQ( Frame(), -1 );
}

TEST_F( ActionMapperStackTest, WhatIsBriefCountsForOneFrame )
{
    EXPECT_EQ(
        Frame( { KeyDownEvent{ cKeys, 'W' }, KeyUpEvent{ cKeys, 'W' },
            KeyDownEvent{ { INPUT_DEVICE_MOUSE }, MOUSE_DOUBLE_CLICK }, MouseMoveEvent{ 0.5f, 0, 0.25f, 0 },
            MouseMoveEvent{ 0.75f, 0, 0.25f, 0 }, MouseWheelEvent{ 1 }, MouseWheelEvent{ 2 } } ),
        1 );
    const auto read = [&]
    {
        return std::vector{ game->GetValue( "open" ), game->GetValue( "turn" ), game->GetValue( "zoom" ),
            game->GetValue( "aim" ) };
    };
    EXPECT_THAT( read(), testing::ElementsAre( 1, 0.5f, 3, 0.75f ) );
    EXPECT_EQ( Frame(), 0 );
    EXPECT_THAT( read(), testing::ElementsAre( 0, 0, 0, 0.75f ) );
    Frame( { MouseMoveEvent{ 0, 0, -0.75f, 0 } } );
    EXPECT_THAT( read(), testing::ElementsAre( 0, -0.75f, 0, 0 ) );
}

TEST_F( ActionMapperStackTest, AMenuTakesTheStickAndGivesItBack )
{
    for ( const char* player : { "one", "" } )
    {
        EXPECT_EQ( Frame( { StickEvent{ cPad, 0, 0, 1 } } ), 1 );
        const auto menu = Add( player, "menu", ACTION_LAYER_MENU );
        const auto late = Add( player, "late" );
        EXPECT_EQ( Frame(), 0 ) << player;
        EXPECT_EQ( menu->GetValue( "walk" ), 1 );
        EXPECT_EQ( late->GetValue( "walk" ), 0 );
        GetActionMapperStack( player )->RemoveMapper( "late" );

        menu->SetEnabled( false );
        EXPECT_EQ( Frame(), 1 );
        EXPECT_EQ( menu->GetValue( "walk" ), 0 );
        menu->SetEnabled( true );
        menu->m_nonBlockingActions.insert( "walk" );
        EXPECT_EQ( Frame(), 1 );
        EXPECT_EQ( menu->GetValue( "walk" ), 1 );
        GetActionMapperStack( player )->RemoveMapper( "menu" );
        EXPECT_EQ( menu->GetValue( "walk" ), 0 );
    }
}

TEST_F( ActionMapperStackTest, AReleaseReachesThoseWhoHoldTheKeyAndNobodyElse )
{
    Frame( { KeyDownEvent{ cKeys, 'W' } } );
    const auto menu = Add( "", "menu", ACTION_LAYER_MENU );
    EXPECT_EQ( Frame( { KeyUpEvent{ cKeys, 'W' } } ), 0 );
    EXPECT_FALSE( menu->HasActionChanged( "walk" ) );

    // The key that closes the menu does not go on in the game.
    EXPECT_EQ( Frame( { KeyDownEvent{ cKeys, 'W' } } ), 0 );
    GetActionMapperStack( "" )->RemoveMapper( "menu" );
    EXPECT_EQ( Frame(), 0 );
}

TEST_F( ActionMapperStackTest, AHeldKeyOutlastsARespawnAndACutscene )
{
    Frame( { KeyDownEvent{ cKeys, 'W' } } );
    for ( const bool isRemoved : { false, true } )
    {
        game->SetEnabled( false );
        if ( isRemoved )
            GetActionMapperStack( "one" )->RemoveMapper( "game" );
        EXPECT_EQ( Frame(), 0 );
        game->SetEnabled( true );
        if ( isRemoved )
            game = Add( "one", "game" );
        EXPECT_EQ( Frame(), 1 );
        EXPECT_FALSE( game->HasActionChanged( "walk" ) ) << "it is not pressed anew";
    }
    GetActionMapperStack( "one" )->RemoveMapper( "game" );
    Frame( { KeyUpEvent{ cKeys, 'W' } } );
    game = Add( "one", "game" );
    EXPECT_EQ( Frame(), 0 );
}

TEST_F( ActionMapperStackTest, AKeyReleasedAndPressedWithinAFrameIsANewPress )
{
    Frame( { KeyDownEvent{ cKeys, 'W' } } );
    EXPECT_EQ( Frame( { KeyUpEvent{ cKeys, 'W' }, KeyDownEvent{ cKeys, 'W' } } ), 0 );
    EXPECT_EQ( Frame(), 1 );
    EXPECT_EQ( Frame(), 1 );
    EXPECT_EQ(
        Frame( { KeyUpEvent{ cKeys, 'W' }, KeyDownEvent{ cKeys, 'W' }, KeyUpEvent{ cKeys, 'W' } } ), 0 );
    EXPECT_EQ( Frame(), 1 );
    EXPECT_EQ( Frame(), 0 );
}

TEST_F( ActionMapperStackTest, MappersMayGoDuringAnUpdate )
{
    struct Closing : ActionMapper
    {
        bool OnKey( std::int32_t, bool ) override
        {
            GetActionMapperStack( "one" )->RemoveMapper( "closing" );
            GetActionMapperStack( "one" )->RemoveMapper( "between" );
            return false;
        }
    };

    Add( "one", "between" );
    GetActionMapperStack( "one" )->AddMapper( "closing", MakeShared<Closing>() );
    EXPECT_EQ( Frame( { KeyDownEvent{ cKeys, 'W' } } ), 1 );
}

TEST_F( ActionMapperStackTest, MappersMayGoWhileTheyGetTheirKeysBack )
{
    ActionMapperStack& stack = *GetActionMapperStack( "one" );
    const auto other = Add( "one", "other" );
    other->m_nonBlockingActions.insert( "walk" );
    Frame( { KeyDownEvent{ cKeys, 'W' }, KeyDownEvent{ cKeys, 'S' } } );
    for ( const auto& mapper : { game, other } )
    {
        mapper->SetEnabled( false );
        mapper->SetEnabled( true );
    }
    stack.SetValueHook(
        [&]( ActionMapper*, UtfStringView, float& )
        {
            stack.RemoveMapper( "game" );
            stack.RemoveMapper( "other" );
            return false;
        } );
    EXPECT_EQ( Frame(), 0 );
    EXPECT_EQ( other->GetValue( "walk" ), 0 );
}
