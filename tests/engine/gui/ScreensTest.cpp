#include <engine/gui/GuiInputTest.h>

#include <vorl/gui/item/GuiImage.h>
#include <vorl/gui/navigation/GuiScrollList.h>
#include <vorl/gui/navigation/GuiSliderNode.h>
#include <vorl/gui/text/Dictionary.h>

namespace
{

/// The keys of one device that work a menu.
struct Controls
{
    std::uint32_t up, down, left, right, accept, cancel;
};

constexpr Controls cKeys{ VK_UP, VK_DOWN, VK_LEFT, VK_RIGHT, VK_RETURN, VK_ESCAPE };
constexpr Controls cPad{ PAD_DPAD_UP, PAD_DPAD_DOWN, PAD_DPAD_LEFT, PAD_DPAD_RIGHT, PAD_A, PAD_B };

/// Takes the next key in place of the menu, which does not hear of it.
struct KeyCatcher final : ActionMapper
{
    std::function<void( std::int32_t )> take;

    bool OnKey( std::int32_t code, bool pressed ) override
    {
        if ( pressed )
            take( code );
        return true;
    }
};

/// The screens of samples/gui that are filled by a program, with its part in them.
struct GuiScreens : GuiInputTest
{
    GuiScreens()
    {
        // As large as gui/bar.
        gui.GetMedia().findPicture = []( IdString ) { return Optional( GuiPicture{ { 200, 16 } } ); };
    }

    ~GuiScreens() override { g_languages.ResetToDefault(); }

    /// A copy of one of the screen's own items.
    static GuiGroup& Copy(
        GuiRootGroup& screen, const char* from, GuiGroup& to, const std::string& id, float place )
    {
        const SharedPtr<GuiDef> def = screen.GetDef().FindDef( from )->Clone();
        def->id = id;
        def->visible = true;
        def->z_order = place;
        return *to.AddChild( *def )->AsGroup();
    }

    static SharedPtr<GuiButtonDef> MakeButton( const std::string& path )
    {
        const auto def = MakeShared<GuiButtonDef>();
        def->path = path;
        return def;
    }

    void OpenOptions()
    {
        screen = gui.OpenScreen( "options", model );
        auto& rows = screen->GetNavMachine().Find<GuiScrollList>( "rows" )->GetInnerMachine();
        music = rows.Find<GuiSliderNode>( "music.slider" );
        difficulty = rows.Find<GuiScrollList>( "difficulty.choices" );
        music->SetValue( 0.8f );
        difficulty->Choose( *difficulty->GetInnerMachine().GetNode( "normal" ) );
        for ( const auto& [action, key] : { std::pair( "forwards", "W" ), std::pair( "backwards", "S" ),
                  std::pair( "jump", "Space" ), std::pair( "use", "E" ), std::pair( "inventory", "Tab" ) } )
            model->Set( action, key );
        rows.Find<GuiButtonNode>( "jump.key" )
            ->GetActivationCallbacks()
            .Add(
                [&]
                {
                    const auto catcher = MakeShared<KeyCatcher>();
                    catcher->take = [&]( std::int32_t code )
                    {
                        jumpKey = std::uint32_t( code );
                        GetActionMapperStack( "" )->RemoveMapper( "catcher" );
                    };
                    GetActionMapperStack( "" )->AddMapper( "catcher", catcher, ACTION_LAYER_MENU + 1 );
                    return true;
                } );
        screen->GetNavMachine().Find<GuiButtonNode>( "back" )->GetActivationCallbacks().Add(
            [&] { return gui.CloseScreen( "options" ); } );
        Tick();
    }

    void AddSave( const std::string& name, const GuiNavNode* after, GuiInputCode direction )
    {
        GuiGroup& content = saves->GetArea().GetContent();
        GuiGroup& entry =
            Copy( *screen, "entry", content, name, float( direction == GUI_UP ? -++count : ++count ) );
        entry.Find<GuiTextLine>( "name" )->SetText( name );
        entry.Find<GuiTextLine>( "time" )->SetText( "12:0" + std::to_string( count % 10 ) );
        saves->GetInnerMachine().AddNode( MakeButton( name ), after, direction );
    }

    /// Shows the save that the buttons mean.
    void Mark( const GuiNavNode* chosen )
    {
        for ( const auto& entry : saves->GetInnerMachine().GetNodes() )
            entry->GetItem().FindChild( "mark" )->SetVisible( entry.get() == chosen );
        model->Set( "subject", chosen ? chosen->GetPath() : UtfString() );
    }

    void OpenSaves()
    {
        screen = gui.OpenScreen( "saves", model );
        saves = screen->GetNavMachine().Find<GuiScrollList>( "saves" );
        count = 0;
        saves->GetChoiceCallbacks().Add( [this]( GuiNavNode* chosen ) { Mark( chosen ); } );
        for ( int i = 0; i < 10; ++i )
            AddSave( "save " + std::to_string( i ),
                i ? saves->GetInnerMachine().GetNode( ( "save " + std::to_string( i - 1 ) ).c_str() )
                  : nullptr,
                GUI_DOWN );
        GuiNavMachine& machine = screen->GetNavMachine();
        machine.Find<GuiButtonNode>( "buttons.delete" )
            ->GetActivationCallbacks()
            .Add(
                [&]
                {
                    if ( const GuiNavNode* chosen = saves->GetChosen() )
                        saves->GetArea().GetContent().RemoveChild( chosen->GetItem() );
                    return true;
                } );
        machine.Find<GuiButtonNode>( "buttons.save" )
            ->GetActivationCallbacks()
            .Add(
                [&]
                {
                    GuiNavMachine& entries = saves->GetInnerMachine();
                    const GuiNavNode* top = saves->GetChosen();
                    while ( const auto* above = top ? entries.FindNeighbour( *top, GUI_UP ) : nullptr )
                        top = above;
                    const std::string name = "save " + std::to_string( count );
                    AddSave( name, top, GUI_UP );
                    saves->Choose( *entries.GetNode( name.c_str() ) );
                    return true;
                } );
        Tick();
    }

    void OpenInventory()
    {
        constexpr int cColumns = 6;
        const std::array<const char*, 3> cItems = { "potion", "key", "scroll" };
        screen = gui.OpenScreen( "inventory", model );
        auto& slots = *screen->Find<GuiGroup>( "slots" );
        GuiNavMachine& machine = screen->GetNavMachine();
        for ( int i = 0; i < 3 * cColumns; ++i )
        {
            GuiGroup& slot = Copy( *screen, "slot", slots, std::to_string( i ), 0 );
            slot.SetOffset( { float( i % cColumns * 104 ), float( i / cColumns * 104 ) } );
            const GuiNavNode* node =
                machine.AddNode( MakeButton( "slots." + std::to_string( i ) ), nullptr, GUI_DOWN );
            if ( i % cColumns )
                machine.Link(
                    *slots.FindChild( std::to_string( i - 1 ).c_str() )->GetNavNode(), GUI_RIGHT, *node );
            if ( i >= cColumns )
                machine.Link( *slots.FindChild( std::to_string( i - cColumns ).c_str() )->GetNavNode(),
                    GUI_DOWN, *node );
            if ( i >= 2 * cColumns )
                machine.Link( *node, GUI_DOWN, *machine.GetNode( "back" ) );
            if ( i >= 8 )
            {
                slot.GetTooltip()->gui_id = ""; // empty
                continue;
            }
            const char* name = cItems[i % 3];
            slot.Find<GuiImage>( "picture" )->SetMaterial( ( "gui/" + std::string( name ) ).c_str() );
            slot.FindChild( "picture" )->SetVisible( true );
            slot.Find<GuiTextLine>( "count" )->SetText( std::to_string( i + 1 ) );
            slot.GetTooltip()->callback = [name]( GuiModel& tip )
            {
                tip.Set( "name", name );
                tip.Set( "about", "found_item" );
            };
        }
        machine.Prefer( *machine.GetNode( "slots.0" ) );
        Tick();
    }

    GuiSliderNode* music = nullptr;
    GuiScrollList* difficulty = nullptr;
    GuiScrollList* saves = nullptr;
    std::uint32_t jumpKey = 0;
    int count = 0;
};

} // namespace

TEST_F( GuiScreens, OptionsShowWhatIsSavedAndAreWorkedByKeysAndPad )
{
    for ( const Controls& keys : { cKeys, cPad } )
    {
        OpenOptions();
        EXPECT_EQ( GetSelected( difficulty->GetInnerMachine() ), "" );
        EXPECT_EQ( difficulty->GetArea().GetContent().GetOffset().x, -220 );
        Press( keys.left );
        EXPECT_FLOAT_EQ( music->GetValue(), 0.7f );
        Press( keys.down, 3 );
        Press( keys.right, 3 );
        EXPECT_EQ( difficulty->GetChosen()->GetPath(), "hard" );
        Press( keys.down, 3 );
        Press( keys.accept );
        Press( keys.cancel );
        EXPECT_EQ( jumpKey, keys.cancel );
        Press( keys.down, 3 );
        EXPECT_EQ( GetSelected( screen->GetNavMachine() ), "back" );
        Press( keys.up );
        Press( keys.cancel );
        EXPECT_FALSE( gui.FindScreen( "options" ) );
    }
}

TEST_F( GuiScreens, SavedGamesComeAndGoWhileTheyAreWorkedBlind )
{
    for ( const Controls& keys : { cKeys, cPad } )
    {
        OpenSaves();
        const auto remove = [&]
        {
            while ( GetSelected( screen->GetNavMachine() ) != "buttons.load" )
                Press( keys.down );
            Press( keys.right, 2 );
            Press( keys.accept, 2 ); // "delete" and "yes"
            Press( keys.up );
            return GetSelected( saves->GetInnerMachine() );
        };
        Press( keys.down, 9 );
        EXPECT_EQ( remove(), "save 8" );
        Press( keys.up, 4 );
        EXPECT_EQ( GetSelected( saves->GetInnerMachine() ), "save 4" );
        Press( keys.up, 9 );
        EXPECT_EQ( GetSelected( saves->GetInnerMachine() ), "save 0" );
        while ( GetSelected( screen->GetNavMachine() ) != "buttons.load" )
            Press( keys.down );
        Press( keys.right );
        Press( keys.accept );
        Press( keys.up );
        EXPECT_EQ( GetSelected( saves->GetInnerMachine() ), "save 10" );
        EXPECT_EQ( saves->GetArea().GetContent().GetOffset().y, 0 );
        Press( keys.down, 9 );
        EXPECT_EQ( GetSelected( saves->GetInnerMachine() ), "save 8" );
        gui.CloseScreen( "saves" );
    }
}

TEST_F( GuiScreens, ButtonsMeanTheSavedGameThatWasChosenAndNotThoseOnTheWay )
{
    const auto getMarked = [&]
    {
        std::string marked;
        for ( const auto& entry : saves->GetInnerMachine().GetNodes() )
            if ( entry->GetItem().FindChild( "mark" )->IsVisible() )
                marked += entry->GetPath().View();
        return marked;
    };
    OpenSaves();
    EXPECT_EQ( getMarked(), "save 0" );
    Click( 640, 158 + 2 * 56 );
    for ( float y = 300; y <= 640; y += 20 )
        Move( 728, y );
    EXPECT_EQ( getMarked(), "save 2" );
    Press( MOUSE_LEFT ); // "delete"
    Click( 530, 420 );   // "yes"
    EXPECT_FALSE( saves->GetInnerMachine().GetNode( "save 2" ) );
    EXPECT_EQ( getMarked(), "save 3" );

    // The bar is dragged from wherever it was pressed.
    Move( 1004, 510 );
    Hold( MOUSE_LEFT, true );
    EXPECT_EQ( saves->GetArea().GetContent().GetOffset().y, -2 * 56 );
    Move( 900, 140 );
    EXPECT_EQ( saves->GetArea().GetContent().GetOffset().y, 0 );
    Hold( MOUSE_LEFT, false );

    Press( VK_DOWN, 2 ); // from the one that lay under "yes"
    Press( VK_RIGHT );
    EXPECT_EQ( GetSelected( screen->GetNavMachine() ), "buttons.load" );
    EXPECT_EQ( getMarked(), "save 8" );
    EXPECT_EQ( saves->GetChosen()->GetPath(), "save 8" );
}

TEST_F( GuiScreens, AnInventoryTellsWhatIsInItsSlots )
{
    for ( const Controls& keys : { cKeys, cPad } )
    {
        OpenInventory();
        Press( keys.right, 2 );
        Press( keys.down );
        EXPECT_EQ( GetSelected( screen->GetNavMachine() ), "slots.8" );
        Tick( 1 );
        EXPECT_FALSE( gui.GetScene().GetTooltipScreen() );
        EXPECT_EQ( reports.TakeAssertions(), Texts() );
        Press( keys.up );
        Tick( 1 );
        ASSERT_TRUE( gui.GetScene().GetTooltipScreen() );
        EXPECT_EQ(
            gui.GetScene().GetTooltipScreen()->Find<GuiTextLine>( "lines.name" )->GetShownText(), "Scroll" );
        Press( keys.down, 3 );
        EXPECT_EQ( GetSelected( screen->GetNavMachine() ), "back" );
        gui.CloseScreen( "inventory" );
    }
}

TEST_F( GuiScreens, TheMouseWorksThemAtAnySizeAndInAnyLanguage )
{
    for ( const float scale : { 1.0f, 3.0f } )
    {
        gui.SetViewSize( Vector2( 1280, 720 ) * scale );
        g_languages.SetValue( scale == 1 ? "english" : "german" );
        OpenOptions();
        EXPECT_EQ( screen->Find<GuiTextLine>( "back.text" )->GetShownText(), scale == 1 ? "Back" : "Zurück" );
        Click( 690 + 150, 158 );
        EXPECT_FLOAT_EQ( music->GetValue(), 0.5f );
        Hold( MOUSE_LEFT, true );
        Move( 690 + 210, 300 );
        Hold( MOUSE_LEFT, false );
        Move( 690 + 60, 158 );
        EXPECT_FLOAT_EQ( music->GetValue(), 0.7f );
        Click( 690 + 280, 158 + 3 * 56 );
        EXPECT_EQ( difficulty->GetChosen()->GetPath(), "hard" );
        Click( 640, 640 );
        EXPECT_FALSE( gui.FindScreen( "options" ) );
    }
}
