#include <vorl/gui/navigation/GuiVisualStates.h>

#include <bit>

#include <vorl/gui/GuiScene.h>
#include <vorl/report/Message.h>
#include <vorl/report/Report.h>

namespace Vorl
{

using enum GuiNavEvent;

static constexpr int cStateCount = 6;
static constexpr std::uint32_t cAllStates = 0x3F, cInactiveStates = 0x33, cSelectedStates = 0x2A;
static constexpr GuiNavEvent cInvalid = GuiNavEvent( 0xFF );
static constexpr GuiNavEvent cEnterEvents[] = { OnEnterNeutral, OnEnterNeutralSelected, OnEnterActive,
    OnEnterActiveSelected, OnEnterDisabled, OnEnterDisabled };
static constexpr GuiNavEvent cExitEvents[] = { OnExitNeutral, OnExitNeutralSelected, OnExitActive,
    OnExitActiveSelected, OnExitDisabled, OnExitDisabled };

/// From the state of the row to that of the column.
using Transitions = std::array<std::array<GuiNavEvent, cStateCount>, cStateCount>;

static constexpr Transitions cButtonTransitions = {
    { { None, OnSelect, OnNeutralActivatePositive, cInvalid, OnDisable, cInvalid },
        { OnDeselect, OnNeutralActivateNegative, cInvalid, OnNeutralActivatePositive, OnDisable, OnDisable },
        { OnActiveActivatePositive, cInvalid, None, OnSelect, OnDisable, cInvalid },
        { cInvalid, OnActiveActivatePositive, OnDeselect, OnActiveActivateNegative, OnDisable, OnDisable },
        { OnEnable, OnSelect, OnEnable, cInvalid, None, OnSelect },
        { cInvalid, OnEnable, cInvalid, OnEnable, OnDeselect, OnDisabledActivateNegative } } };

static constexpr Transitions GetWidgetTransitions( GuiNavEvent stayingNeutral )
{
    return { { { stayingNeutral, OnSelect, cInvalid, cInvalid, OnDisable, cInvalid },
        { OnDeselect, OnNeutralActivateNegative, cInvalid, cInvalid, cInvalid, OnDisable },
        { cInvalid, cInvalid, None, cInvalid, cInvalid, cInvalid },
        { cInvalid, cInvalid, cInvalid, None, cInvalid, cInvalid },
        { OnSelect, cInvalid, cInvalid, cInvalid, None, OnSelect },
        { cInvalid, OnDeselect, cInvalid, cInvalid, OnDeselect, OnDisabledActivateNegative } } };
}

struct GuiVisualStates::Table
{
    std::uint32_t states;
    Transitions transitions;

    // What it reports
    const char* prefix; ///< of the names of its states
    const char* missingNeutral;
    const char* invalidTransition = "!\"Invalid transition\"";
    const char* invalidFromDisabled = invalidTransition;
    const char* unavailable = "!\"Unavailabe state\"";
    const char* noState = "!\"Why?\"";
};

constexpr GuiVisualStates::Table GuiVisualStates::cButton{
    cAllStates, cButtonTransitions, "GUI_BUTTON_STATE_", "Button missing neutral state: " };
constexpr GuiVisualStates::Table GuiVisualStates::cScrollList{ cInactiveStates, GetWidgetTransitions( None ),
    "GUI_SCROLL_LIST_STATE_", "Scroll list: missing neutral state: ", "ERROR: Invalid transition",
    "ERROR:Invalid transition" };
constexpr GuiVisualStates::Table GuiVisualStates::cSlider{ cInactiveStates, GetWidgetTransitions( cInvalid ),
    "GUI_SLIDER_STATE_", "Slider missing neutral state: " };
constexpr GuiVisualStates::Table GuiVisualStates::cTab{ cInactiveStates, GetWidgetTransitions( cInvalid ),
    "GUI_TAB_STATE_", "Tab missing neutral state: ", "Invalid transition", "Invalid transition",
    "Unavailabe state", "Why?" };

static int GetIndex( GuiButtonState state )
{
    return std::countr_zero( std::uint32_t( state ) );
}

GuiVisualStates::GuiVisualStates( GuiNavNode& node, const Table& table )
    : m_node( node )
    , m_table( table )
{
    for ( int i = 0; i < cStateCount; ++i )
        if ( FindItem( GuiButtonState( 1 << i ) ) )
            m_available |= 1u << i & table.states;
    if ( Has( GUI_BUTTON_STATE_NEUTRAL ) || !node.GetItem().IsNewFault( table.missingNeutral ) )
        return;
    if ( IsLoggingEnabled() )
    {
        LogWithLocation( Message( table.missingNeutral, node.GetItem().GetIdText().View() ) );
        if ( &table == &cButton )
            LogWithLocation( Message( " path: ", node.GetItem().GetFullPath().View() ) );
    }
    Assert( "false" );
}

GuiItem* GuiVisualStates::FindItem( GuiButtonState state ) const
{
    return GetIndex( state ) < cStateCount
               ? m_node.GetItem().FindChild( cGuiItemStateNames[GetIndex( state )] )
               : nullptr;
}

GuiItem& GuiVisualStates::GetShownItem() const
{
    GuiItem* item = FindItem( m_visualState );
    return item ? *item : m_node.GetItem();
}

GuiButtonState GuiVisualStates::GetToggled() const
{
    return !m_state ? GUI_BUTTON_STATE_NEUTRAL_SELECTED
                    : GuiButtonState( m_state & cSelectedStates ? m_state >> 1 : m_state << 1 );
}

void GuiVisualStates::FireTransition( GuiButtonState to )
{
    const GuiNavEvent event = m_table.transitions[GetIndex( m_state )][GetIndex( to )];
    if ( event == cInvalid )
        Assert(
            m_state < GUI_BUTTON_STATE_DISABLED ? m_table.invalidTransition : m_table.invalidFromDisabled );
    else
        m_node.FireEvent( event );
}

void GuiVisualStates::FireUnchanged()
{
    if ( m_state )
        FireTransition( m_state );
    else
        Assert( "!\"GuiButtonNode is not initialized\"" );
}

bool GuiVisualStates::Set( GuiButtonState state )
{
    if ( !std::has_single_bit( std::uint32_t( state ) ) || !( state & m_table.states ) )
    {
        Assert( m_table.noState );
        return false;
    }
    if ( !m_state )
    {
        if ( !Has( state ) )
        {
            if ( IsLoggingEnabled() )
                LogWithLocation( "Warning: using unavailabe state" );
            Assert( m_table.unavailable );
        }
        m_state = state;
        return true;
    }
    const GuiScene::UpdateScope scope( m_node.GetItem().GetScene() );
    if ( !Has( state ) )
    {
        FireUnchanged();
        return false;
    }
    m_node.FireEvent( cExitEvents[GetIndex( m_state )] );
    FireTransition( state );
    m_state = state;
    if ( GuiItem* item = FindItem( std::exchange( m_visualState, state ) ) )
        item->SetVisible( false );
    if ( GuiItem* item = FindItem( state ) )
    {
        const bool wasIdle = item->GetState() == GuiItemState::Idle;
        item->SetVisible( true );
        // One that fades out has to fade in again.
        if ( wasIdle && &m_table == &cButton && !item->FindScript( "OnHide" ) )
            item->SetState( GuiItemState::Idle );
    }
    m_node.FireEvent( cEnterEvents[GetIndex( state )] );
    return true;
}

void GuiVisualStates::Show( GuiButtonState first )
{
    if ( !m_state )
        m_state = first;
    for ( int i = 0; i < cStateCount; ++i )
        if ( const auto state = GuiButtonState( 1 << i ); Has( state ) && FindItem( state ) )
        {
            GuiItem& item = *FindItem( state );
            item.SetVisible( state == m_state );
            if ( state != m_state )
                item.SetState( GuiItemState::Idle ); // it has not been seen yet, and so needs no "OnHide"
        }
    m_visualState = Has( m_state ) ? m_state : GUI_BUTTON_STATE_INVALID;
    if ( m_visualState || !m_node.GetItem().IsNewFault( m_table.prefix ) )
        return;
    Assert( Message( "m_visualState != ", m_table.prefix, "INVALID" ) );
    Assert( Message( "m_visualState & ", m_table.prefix, "MASK" ) );
}

} // namespace Vorl
