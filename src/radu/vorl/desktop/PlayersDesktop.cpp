#include <vorl/desktop/PlayersDesktop.h>

#include <string>
#include <vector>

#include <vorl/log/TerminalPrompt.h>
#include <vorl/report/Message.h>
#include <vorl/report/Report.h>

namespace Vorl
{
namespace
{

const DeveloperBoxButton* AskOnScreen( const DeveloperBox& box )
{
    if ( !Desktop::HasWindow() )
        return nullptr;
    std::string text;
    for ( const char* part : { box.location, box.message, box.trace } )
        if ( *part )
            text.append( part ).append( "\n" );
    std::vector<const char*> buttons;
    for ( const DeveloperBoxButton& button : box.buttons )
        buttons.push_back( button.text );
    const int pressed = Desktop::Ask( box.title, text.c_str(), buttons );
    return pressed >= 0 ? &box.buttons[std::size_t( pressed )] : nullptr;
}

} // namespace

PlayersDesktop::PlayersDesktop()
{
    if ( !IsThere() )
        return; // which is for the program to say
    LogWithLocation( Message( m_session.GetStatus().c_str() ) );
    if ( !IsTerminalAtHand() )
        m_formerPresenter = SetDeveloperBoxPresenter( &AskOnScreen );
}

PlayersDesktop::~PlayersDesktop()
{
    if ( m_formerPresenter )
        SetDeveloperBoxPresenter( m_formerPresenter );
}

} // namespace Vorl
