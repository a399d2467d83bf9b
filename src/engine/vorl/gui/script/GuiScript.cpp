#include <vorl/gui/script/GuiScript.h>

#include <vorl/gui/GuiScene.h>
#include <vorl/gui/definition/GuiDatabase.h>
#include <vorl/report/Report.h>

namespace Vorl
{

GuiScript::GuiScript( SharedPtr<const GuiScriptDef> def, GuiItem& item )
    : m_def( std::move( def ) )
    , m_item( item.GetWeak() )
{
}

void GuiScript::Start()
{
    VORL_ASSERT( m_currentlyExecuted.size() == 0 );
    VORL_ASSERT( m_state == GUI_SCRIPT_STATE_READY );
    if ( m_state != GUI_SCRIPT_STATE_READY )
        return;
    m_state = GUI_SCRIPT_STATE_RUNNING;
    WithItem( [&]( GuiItem& item ) { AddActions( m_def->script, item ); } );
}

void GuiScript::Update( float seconds )
{
    if ( m_state == GUI_SCRIPT_STATE_READY )
        Start();
    WithItem( [&]( GuiItem& item ) { Advance( seconds, item ); } );
}

void GuiScript::Finish()
{
    if ( m_state == GUI_SCRIPT_STATE_READY )
        Start();
    if ( m_state == GUI_SCRIPT_STATE_RUNNING )
        m_state = GUI_SCRIPT_STATE_FINISHING;
    WithItem( []( GuiItem& ) {} );
}

void GuiScript::Stop()
{
    m_state = GUI_SCRIPT_STATE_FINISHED;
    if ( !m_isBusy )
        for ( const Action& action : std::exchange( m_currentlyExecuted, {} ) )
            if ( action.command )
                action.command->Stop();
}

bool GuiScript::IsEndless() const
{
    return m_state == GUI_SCRIPT_STATE_RUNNING &&
           std::ranges::all_of( m_currentlyExecuted,
               []( const Action& action ) { return action.command && action.command->IsEndless(); } );
}

void GuiScript::AddActions( const GuiScriptNodeDef& node, GuiItem& item )
{
    for ( const auto& child : node.children )
        if ( child && child->cmd && m_state != GUI_SCRIPT_STATE_FINISHED )
        {
            auto command = GuiDatabase::Instance()->GetCommandFactories().CreateCommand( *child->cmd, item );
            if ( !command )
                Assert( "Stopping before action start?" );
            m_currentlyExecuted.push_back( { std::move( command ), child.get() } );
        }
}

void GuiScript::WithItem( const std::function<void( GuiItem& )>& work )
{
    const SharedPtr<GuiItem> item = GetItem();
    if ( !item || item->IsRemoved() || m_state == GUI_SCRIPT_STATE_FINISHED )
        return Stop();
    if ( std::exchange( m_isBusy, true ) )
        return;
    const GuiScene::UpdateScope scope( item->GetScene() );
    try
    {
        work( *item );
        while ( m_state == GUI_SCRIPT_STATE_FINISHING && !m_currentlyExecuted.empty() )
            Advance( 0, *item );
    }
    catch ( ... )
    {
        m_isBusy = false;
        throw;
    }
    m_isBusy = false;
    if ( m_currentlyExecuted.empty() || m_state == GUI_SCRIPT_STATE_FINISHED )
        Stop();
}

void GuiScript::Advance( float seconds, GuiItem& item )
{
    std::size_t older = m_currentlyExecuted.size();
    for ( std::size_t i = 0; i < m_currentlyExecuted.size() && m_state != GUI_SCRIPT_STATE_FINISHED; )
    {
        if ( item.IsRemoved() )
            return Stop();
        const float elapsed = older > 0 ? seconds : 0;
        older -= older > 0;
        GuiScriptCommand* command = m_currentlyExecuted[i].command.get();
        if ( command && m_state == GUI_SCRIPT_STATE_FINISHING )
            command->Finish();
        else if ( command && !command->Update( elapsed ) )
        {
            ++i;
            continue;
        }
        const GuiScriptNodeDef& node = *m_currentlyExecuted[i].node;
        m_currentlyExecuted.erase( m_currentlyExecuted.begin() + std::ptrdiff_t( i ) );
        AddActions( node, item );
    }
}

SharedPtr<GuiScript> GuiScriptHost::RunScript( SharedPtr<const GuiScriptDef> def, GuiItem& item )
{
    return m_scripts.emplace_back( MakeShared<GuiScript>( std::move( def ), item ) );
}

void GuiScriptHost::Update( float seconds )
{
    // Those that are added meanwhile wait, so that items which show each other do not recurse.
    for ( std::size_t i = 0, count = m_scripts.size(); i < count; ++i )
    {
        const SharedPtr<GuiScript> script = m_scripts[i];
        if ( !script )
            continue; // left by an update that an exception has ended
        const SharedPtr<GuiItem> item = script->GetItem();
        if ( item )
            item->PrepareScript( *script );
        script->Update( seconds );
        if ( script->GetState() != GUI_SCRIPT_STATE_FINISHED )
            continue;
        m_scripts[i] = nullptr;
        if ( item && !item->IsRemoved() )
            item->OnScriptEnded( *script );
    }
    m_scripts.erase( std::remove( m_scripts.begin(), m_scripts.end(), nullptr ), m_scripts.end() );
}

} // namespace Vorl
