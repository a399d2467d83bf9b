#include <vorl/input/TextInputOwnership.h>

#include <vorl/base/SingletonFactory.h>
#include <vorl/report/Report.h>

namespace Vorl
{

TextInputOwnership* TextInputOwnership::Instance()
{
    return GetSingleton<TextInputOwnership>();
}

template<class... Arguments>
void TextInputOwnership::Tell( void ( Listener::*event )( Arguments... ), Arguments... arguments )
{
    // A listener may add another one.
    for ( std::size_t index = 0; index < m_listeners.size(); ++index )
        ( m_listeners[index]->*event )( arguments... );
}

void TextInputOwnership::AddListener( Listener* listener )
{
    const std::lock_guard lock( m_mutex );
    m_listeners.push_back( listener );
}

GuiTextEditNode* TextInputOwnership::Acquire( GuiTextEditNode* editNode )
{
    VORL_ASSERT( editNode );
    const std::lock_guard lock( m_mutex );
    if ( m_owner || !editNode )
        return nullptr;
    m_owner = editNode;
    Tell( &Listener::OnTextInputAcquired, editNode );
    return editNode;
}

void TextInputOwnership::Release( GuiTextEditNode* editNode )
{
    const std::lock_guard lock( m_mutex );
    if ( !m_owner || m_owner != editNode )
        return;
    m_owner = nullptr;
    Tell( &Listener::OnTextInputReleased );
}

void TextInputOwnership::Update( float seconds, GuiTextEditNode* editNode )
{
    const std::lock_guard lock( m_mutex );
    if ( !m_owner || m_owner != editNode )
        return;
    Tell( &Listener::OnTextInputUpdate, seconds, editNode );
}

} // namespace Vorl
