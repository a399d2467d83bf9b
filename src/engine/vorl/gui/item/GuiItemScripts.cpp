#include <vorl/gui/item/GuiItem.h>

#include <vorl/gui/GuiScene.h>
#include <vorl/gui/navigation/GuiNavNode.h>
#include <vorl/report/Message.h>
#include <vorl/report/Report.h>

namespace Vorl
{

void GuiItem::Show()
{
    BeginTransition( "OnShow", GuiItemState::Shown, GuiItemState::Shown );
}

void GuiItem::Hide()
{
    BeginTransition( "OnHide", GuiItemState::Hiding, GuiItemState::Idle );
}

void GuiItem::EndTransition()
{
    // The rest of a script may begin another.
    while ( const SharedPtr<GuiScript> last = std::exchange( m_transition, nullptr ) )
        last->GetState() == GUI_SCRIPT_STATE_READY ? last->Stop() : last->Finish();
}

void GuiItem::BeginTransition( StringHash event, GuiItemState withScript, GuiItemState without )
{
    const SharedPtr<const GuiScriptDef> def = FindScript( event );
    m_transition = def ? m_scene.GetScriptHost().RunScript( def, *this ) : nullptr;
    SetState( def ? withScript : without );
}

void GuiItem::PrepareScript( GuiScript& script )
{
    if ( &script != m_transition.get() )
        return;
    if ( m_state == GuiItemState::Idle )
        script.Stop(); // whoever has shown it wants no script
    else if ( m_state == GuiItemState::Shown )
        SetState( GuiItemState::Showing );
}

void GuiItem::OnScriptEnded( const GuiScript& script )
{
    if ( &script == m_transition.get() )
    {
        m_transition = nullptr;
        SetState( GuiItemState::Idle );
    }
    if ( m_scriptEventListener )
        m_scriptEventListener->OnScriptEnded( *this, script.GetEventName() );
}

void GuiItem::StartScript( SharedPtr<const GuiScriptDef> def )
{
    if ( !def )
        return;
    const GuiScene::UpdateScope scope( m_scene );
    if ( const SharedPtr<GuiScript> showing = m_transition;
         showing && m_state == GuiItemState::Showing && !showing->IsEndless() )
        showing->Finish();
    if ( m_state == GuiItemState::Hiding || m_isRemoved )
        return;
    const SharedPtr<GuiScript> script = m_scene.GetScriptHost().RunScript( std::move( def ), *this );
    if ( const SharedPtr<GuiScript> last = std::exchange( m_script, script ) )
        last->Stop();
    script->Update( 0 );
}

void GuiItem::SetScriptEventListener( GuiScriptEventListener* listener )
{
    if ( listener && m_scriptEventListener )
        Assert( "(listener == NULL) || (m_scriptEventListener == NULL)" );
    m_scriptEventListener = listener;
}

SharedPtr<GuiAnimationGroup> GuiItem::StartAnimationGroup(
    const GuiAnimationGroupDef& def, const GuiAnimationInfo& info )
{
    return m_scene.GetAnimationsSystem().StartGroupAnimation( def, *this, info );
}

void GuiItem::SetNavNode( GuiNavNode* node )
{
    if ( const GuiNavNode* old = GetNavNode(); node && old )
        Assert( Message(
            "ERROR! Already linked: '", node->GetPath().View(), "' / '", old->GetPath().View(), "'" ) );
    m_navNode = node ? node->weak_from_this() : std::weak_ptr<GuiNavNode>();
}

} // namespace Vorl
