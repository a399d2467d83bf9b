#include <engine/gui/GuiInputTest.h>

#include <random>

#include <vorl/gui/navigation/GuiTextEditNode.h>

namespace
{

struct GuiTextEdit : GuiInputTest
{
    static std::string Field( const std::string& id, int y, const std::string& textKeys = "type text_line" )
    {
        return Widget( id, 0, y,
            "width 100; height 40; " + Quad( "active" ) + Quad( "active_selected" ) +
                Quad( "cursor", 1, 20 ) + "text { " + textKeys + " }" );
    }

    /// Opens a screen with one field, and begins to edit it.
    GuiTextEditNode& Edit( const std::string& node, const std::string& textKeys = "type text_line" )
    {
        auto* field = OpenGraph( Field( "f", 0, textKeys ), "f " + node ).Find<GuiTextEditNode>( "f" );
        Press( VK_RETURN );
        return *field;
    }

    void Command( std::uint32_t key )
    {
        Hold( VK_LCONTROL, true );
        Press( key );
        Hold( VK_LCONTROL, false );
    }

    void Paste( const char* text )
    {
        GetHost().clipboardText = text;
        Command( 'V' );
    }
};

} // namespace

TEST_F( GuiTextEdit, TypingAndPastingAreFiltered )
{
    const struct
    {
        const char *node, *given, *typed, *pasted;
    } cases[] = { { "text_edit", "a\tb\x01\r\nc", "abc", "abc" }, { "textbox_edit", "a\r\nb", "ab", "a\nb" },
        { "text_edit", "ab\b", "a", "ab" }, { "text_edit { filename_mode 1 }", "../a\\b:c", "abc", "abc" },
        { "text_edit { max_char_count 3 }", "ab\U0001F600cd", "abc", "abc" } };

    for ( const auto& [node, given, typed, pasted] : cases )
    {
        GuiTextEditNode& field = Edit( node );
        Type( given );
        EXPECT_EQ( field.GetText(), typed ) << node;
        field.SetText( "" );
        Paste( given );
        EXPECT_EQ( field.GetText(), pasted ) << node;
    }
}

TEST_F( GuiTextEdit, ATextAboveItsLimitCanBeShortened )
{
    GuiTextEditNode& field = Edit( "text_edit { max_char_count 2 }", "type text_line; content abcde" );
    Type( "\bx" );
    EXPECT_EQ( field.GetText(), "abcd" );
}

TEST_F( GuiTextEdit, TheCursorStandsInTextThatIsCentredAndRepeatsWhileItsKeyIsHeld )
{
    GuiTextEditNode& field = Edit( "text_edit", "type text_line; anchor center; alignment center" );
    const GuiItem *cursor = screen->FindItemByPath( "f.cursor" ), *text = screen->FindItemByPath( "f.text" );
    Type( "ab" );
    EXPECT_NEAR( cursor->GetOffset().x, 50 + text->GetSize().x / 2, 0.01 );
    Press( VK_LEFT, 2 );
    EXPECT_NEAR( cursor->GetOffset().x, 50 - text->GetSize().x / 2, 0.01 );
    Type( "1234567890" ); // wider than the field
    EXPECT_LE( cursor->GetOffset().x, 100 );
    EXPECT_GT( cursor->GetOffset().x, 90 );
    Hold( VK_LEFT, true );
    for ( int i = 0; i < 12; ++i )
        Tick( 0.05f );
    Hold( VK_LEFT, false );
    Tick( 1 );
    Type( "x" );
    EXPECT_EQ( field.GetText(), "123456x7890ab" );
}

TEST_F( GuiTextEdit, AChatGoesOnAfterEachLine )
{
    auto& field = *OpenGraph( Field( "f", 0 ), "f text_edit" ).Find<GuiTextEditNode>( "f" );
    std::string said;
    field.GetActivationCallbacks().Add(
        [&]
        {
            said += field.GetText().View();
            field.SetText( "" );
            field.StartEditing();
            return false;
        } );
    Press( VK_RETURN );
    EXPECT_EQ( field.GetState(), GUI_BUTTON_STATE_ACTIVE_SELECTED );
    for ( const char* line : { "a", "b" } )
    {
        Type( line );
        Press( VK_RETURN );
    }
    EXPECT_EQ( said, "ab" );
    Press( VK_ESCAPE );
    EXPECT_EQ( field.GetState(), GUI_BUTTON_STATE_NEUTRAL_SELECTED );
}

TEST_F( GuiTextEdit, ABoxHasLines )
{
    GuiTextEditNode& field = Edit( "textbox_edit", "type text_box" );
    Type( "ab" );
    Press( VK_RETURN );
    Type( "ab" );
    EXPECT_GT( screen->FindItemByPath( "f.cursor" )->GetOffset().y, 0 );
    Press( VK_UP );
    Type( "1" );
    Press( VK_DOWN );
    Press( VK_HOME );
    Press( VK_DELETE );
    Command( VK_HOME );
    Type( "2" );
    Command( 'Z' );
    EXPECT_EQ( field.GetText(), "ab1\nb" );
    Command( 'Y' );
    EXPECT_EQ( field.GetText(), "2ab1\nb" );
    Press( VK_TAB );
    EXPECT_FALSE( field.IsEditing() || field.IsActive() );
}

TEST_F( GuiTextEdit, ALongTextShowsItsStartAndThenFollowsTheCursor )
{
    OpenGraph( Field( "f", 0, "type text_line; content " + std::string( 40, 'w' ) ), "f text_edit" );
    const GuiItem &text = *screen->FindItemByPath( "f.text" ),
                  &cursor = *screen->FindItemByPath( "f.cursor" );
    EXPECT_EQ( text.GetOffset().x, 0 );
    Press( VK_RETURN );
    EXPECT_NEAR( cursor.GetOffset().x, 100, 0.01 );
    Press( VK_HOME );
    EXPECT_NEAR( text.GetOffset().x, 0, 0.01 );
}

TEST_F( GuiTextEdit, AnEditHasAllKeysUntilItEnds )
{
    const auto game = MakeShared<ActionMapper>();
    game->AddKeyAction( "walk", 'V' );
    GetActionMapperStack( "" )->AddMapper( "game", game );
    GuiNavMachine& machine = OpenGraph(
        Field( "f", 0 ) + Widget( "b", 0, 100 ), "f text_edit; b button", "shortcuts { Cancel b }" );
    GuiTextEditNode& field = *machine.Find<GuiTextEditNode>( "f" );
    Watch( machine );
    GetHost().clipboardText = "pasted";
    Press( VK_RETURN );
    Hold( VK_LCONTROL, true );
    Press( VK_ESCAPE );
    Hold( VK_LCONTROL, false );
    Press( VK_RETURN );
    Hold( 'V', true );
    EXPECT_FALSE( game->IsActionActive( "walk" ) );
    EXPECT_EQ( field.GetText(), "" );
    Move( 20, 120 );
    Press( VK_RETURN );
    EXPECT_FALSE( field.IsEditing() );
    EXPECT_EQ( pressed, "fff" );
}

TEST_F( GuiTextEdit, ALineThatIsTypedWithinAFrameArrivesWhole )
{
    GuiNavMachine& machine =
        OpenGraph( Field( "f", 0 ) + Widget( "send", 0, 100 ), "f text_edit; send button" );
    GuiTextEditNode& field = *machine.Find<GuiTextEditNode>( "f" );
    Texts sent;
    const auto send = [&]
    {
        sent.push_back( field.GetText().c_str() );
        field.SetText( "" );
        return false;
    };
    const auto queue = [&]( std::uint32_t key )
    {
        for ( const bool down : { true, false } )
            input.DispatchKey(
                { key == MOUSE_LEFT ? INPUT_DEVICE_MOUSE : INPUT_DEVICE_KEYBOARD }, key, down );
    };
    const auto type = [&]( const char* text ) { input.Dispatch( TextEvent{ text, text } ); };
    for ( const char* path : { "f", "send" } )
        machine.Find<GuiButtonNode>( path )->GetActivationCallbacks().Add( send );

    Press( VK_RETURN );
    sent.clear(); // its press began the edit
    type( "hello" );
    queue( VK_RETURN );
    Tick( 0.5f );
    EXPECT_FALSE( field.IsEditing() );

    // The edit may also begin in that frame.
    Tick( 0.5f );
    queue( VK_RETURN );
    type( "wor" );
    Tick( 0.5f );
    type( "ld" );
    input.Dispatch( MouseMoveEvent{ 0.01f, 0.15f, 1, 1 } );
    queue( MOUSE_LEFT );
    Tick( 0.5f );
    EXPECT_EQ( sent, ( Texts{ "hello", "", "world" } ) );
    EXPECT_EQ( field.GetText(), "" );
}

TEST_F( GuiTextEdit, AClickCountsWhereItWasWhenThePointerMovesOnInThatFrame )
{
    GuiNavMachine& machine =
        OpenGraph( Field( "f", 0 ) + Widget( "send", 0, 100 ), "f text_edit; send button" );
    Watch( machine );
    for ( const float y : { 20.0f, 120.0f } )
    {
        input.Dispatch( MouseMoveEvent{ 20.0f / 1280, y / 720, 1, 1 } );
        for ( const bool down : { true, false } )
            input.DispatchKey( { INPUT_DEVICE_MOUSE }, MOUSE_LEFT, down );
        if ( y < 100 )
            input.Dispatch( TextEvent{ "hi", "hi" } );
    }
    Tick( 0.5f );
    Tick( 0.5f );
    EXPECT_EQ( machine.Find<GuiTextEditNode>( "f" )->GetText(), "hi" );
    EXPECT_EQ( pressed, "f" );
    EXPECT_EQ( GetSelected( machine ), "send" );
}

TEST_F( GuiTextEdit, APressThatComesAFrameLateKeepsWhatFollowedIt )
{
    GuiNavMachine& machine = OpenGraph( Field( "f", 0 ) + Widget( "b", 0, 100 ), "f text_edit; b button" );
    GuiTextEditNode& field = *machine.Find<GuiTextEditNode>( "f" );
    machine.SelectNode( machine.GetNode( "b" ) );
    machine.Find<GuiButtonNode>( "b" )->GetActivationCallbacks().Add(
        [&] { return machine.SelectNode( &field ); } );
    for ( const char* text : { "", "a", "b" } )
    {
        for ( const bool down : { true, false } )
            input.DispatchKey( { INPUT_DEVICE_KEYBOARD }, VK_RETURN, down );
        input.Dispatch( TextEvent{ text, text } );
        Tick( 0.5f );
    }
    Tick( 0.5f );
    EXPECT_EQ( field.GetText(), "a" );
    EXPECT_FALSE( field.IsEditing() );
}

TEST_F( GuiTextEdit, AReturnRightAfterTheOneThatBeganTheEditEndsIt )
{
    GuiTextEditNode& field = *OpenGraph( Field( "f", 0 ), "f text_edit" ).Find<GuiTextEditNode>( "f" );
    Watch( field.GetMachine() );
    const auto press = [&]
    {
        for ( const bool down : { true, false } )
            input.DispatchKey( { INPUT_DEVICE_KEYBOARD }, VK_RETURN, down );
    };
    press();
    Tick( 0.5f );
    input.Dispatch( TextEvent{ "hi", "hi" } );
    press();
    for ( int i = 0; i < 3; ++i )
        Tick( 0.5f );
    EXPECT_EQ( pressed, "ff" );
    EXPECT_EQ( field.GetText(), "hi" );
    EXPECT_FALSE( field.IsEditing() );
}

TEST_F( GuiTextEdit, AnEditEndsWhenAnotherBeginsOrItsFieldGoes )
{
    GuiNavMachine& machine = OpenGraph(
        Widget( "l", 0, 0, "mask { type group; content_group { type group; " + Field( "f", 0 ) + "} }" ) +
            Field( "g", 100 ),
        "l scroll_list {" + Graph( "f text_edit" ) + "} g text_edit" );
    auto& inner =
        dynamic_cast<GuiTextEditNode&>( *screen->FindItemByPath( "l.mask.content_group.f" )->GetNavNode() );
    GuiTextEditNode& outer = *machine.Find<GuiTextEditNode>( "g" );
    Click( 20, 20 );
    Type( "b" );
    Click( 1, 10 );
    Type( "a" );
    Click( 20, 120 );
    Type( "c" );
    EXPECT_EQ( inner.GetText() + outer.GetText(), "abc" );
    outer.GetItem().SetVisible( false );
    Tick();
    EXPECT_FALSE( outer.IsEditing() );
    Click( 20, 20 );
    screen->RemoveChild( *screen->FindChild( "l" ) );
    Type( "d" );
    Press( VK_RETURN );
    EXPECT_EQ( outer.GetText(), "c" );
}

TEST_F( GuiTextEdit, TheCursorOfAPasswordCountsCharacters )
{
    Edit( "text_edit { pswrd_mode 1 }" );
    Type( "\U0001F600" );
    const GuiItem& cursor = *screen->FindItemByPath( "f.cursor" );
    const float star = cursor.GetOffset().x;
    Type( "a" );
    Press( VK_LEFT );
    EXPECT_EQ( cursor.GetOffset().x, star );
}

TEST_F( GuiTextEdit, RandomEditsKeepPairsWhole )
{
    constexpr std::uint32_t cKeys[] = {
        VK_LEFT, VK_RIGHT, VK_UP, VK_DOWN, VK_DELETE, VK_HOME, VK_END, 'Y', 'Z', 'V' };
    std::mt19937 random( 1 );
    GetHost().clipboardText = "a \n\U0001F600";
    for ( const char* node : { "text_edit", "textbox_edit", "textbox_edit { pswrd_mode 1 }" } )
    {
        GuiTextEditNode& field = Edit( node, "type text_box; max_size_x 60" );
        Hold( VK_LCONTROL, true );
        for ( int step = 0; step < 300; ++step )
        {
            if ( const auto choice = random() % 14; choice < std::size( cKeys ) )
                Press( cKeys[choice] );
            else if ( choice == 10 )
                Click( float( 1 + random() % 98 ), float( 1 + random() % 38 ) );
            else
                Type( choice == 11 ? "\U0001F600" : "\b\b" );
            ASSERT_THAT( field.GetText().c_str(), testing::MatchesRegex( "([a \n]|\U0001F600)*" ) );
        }
        Hold( VK_LCONTROL, false );
    }
}
