#include <vorl/input/TextInputOwnership.h>

#include <vorl/base/SingletonFactory.h>
#include <vorl/report/Report.h>

namespace Vorl
{

TextInputOwnership* TextInputOwnership::Instance()
{
    return GetSingleton<TextInputOwnership>();
}

void TextInputOwnership::AddListener( Listener* listener )
{
    const std::lock_guard lock( m_mutex );
    m_listeners.Add( *listener );
}

GuiTextEditNode* TextInputOwnership::Acquire( GuiTextEditNode* editNode )
{
    VORL_ASSERT( editNode );
    const std::lock_guard lock( m_mutex );
    if ( m_owner || !editNode )
        return nullptr;
    m_owner = editNode;
    m_listeners.Call( &Listener::OnTextInputAcquired, editNode );
    return editNode;
}

void TextInputOwnership::Release( GuiTextEditNode* editNode )
{
    const std::lock_guard lock( m_mutex );
    if ( !m_owner || m_owner != editNode )
        return;
    m_owner = nullptr;
    m_listeners.Call( &Listener::OnTextInputReleased );
}

void TextInputOwnership::Update( float seconds, GuiTextEditNode* editNode )
{
    const std::lock_guard lock( m_mutex );
    if ( !m_owner || m_owner != editNode )
        return;
    m_listeners.Call( &Listener::OnTextInputUpdate, seconds, editNode );
}

} // namespace Vorl
