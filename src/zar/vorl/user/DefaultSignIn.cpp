#include <vorl/user/DefaultSignIn.h>

#include <vorl/base/Lexical.h>
#include <vorl/base/OutsideText.h>
#include <vorl/report/Report.h>

namespace Vorl
{

SignInStatus DefaultSignIn::SignInUser( const SignInRequest& request )
{
    UserInfo user = FindUser( request.userId );
    if ( IsValidUser( user ) )
    {
        RemoveUser( user.key );
        user.controllers.clear();
    }
    else
        user = MakeUser( request );
    for ( const ControllerId& controller : request.controllerIds )
        user.AddController( controller );
    AddUserIfAbsent( user );
    NotifyUserStatusChanged( user, UserStatus::SignedIn );
    return SignInStatus::Done;
}

UserInfo DefaultSignIn::MakeUser( const SignInRequest& request )
{
    static int s_nextKey = 0;
    UserInfo user;
    user.key = request.userId;
    while ( user.key.empty() || IsValidUser( FindUser( user.key ) ) )
        user.key = lexical_cast<UtfString>( s_nextKey++ );
    return user;
}

void DefaultSignIn::AddListener( SignInListener* listener )
{
    if ( m_listeners.Contains( *listener ) )
        Assert( "it == m_listeners.end()" );
    m_listeners.Add( *listener );
}

void DefaultSignIn::RemoveListener( SignInListener* listener )
{
    if ( !m_listeners.Remove( *listener ) )
        Assert( "it != m_listeners.end()" );
}

UserInfo DefaultSignIn::FindUser( UtfStringView key ) const
{
    const auto found =
        std::ranges::find( m_users, key, []( const UserInfo& user ) { return user.key.View(); } );
    return found != m_users.end() ? *found : UserInfo();
}

void DefaultSignIn::RemoveUser( UtfStringView key )
{
    const auto found =
        std::ranges::find( m_users, key, []( const UserInfo& user ) { return user.key.View(); } );
    if ( found != m_users.end() )
        m_users.erase( found );
}

void DefaultSignIn::AddUserIfAbsent( const UserInfo& user )
{
    if ( !IsValidUser( FindUser( user.key ) ) )
        m_users.push_back( user );
}

void DefaultSignIn::NotifyUserStatusChanged( const UserInfo& user, UserStatus status )
{
    LogInfo( Message( "SignIn: User status changed : ", int( status ), ". Name : ", user.ToString() ) );
    m_listeners.Call( &SignInListener::OnUserStatusChanged, user, status );
}

void DefaultSignIn::NotifyControllerChanged(
    const UserInfo& user, ControllerId controller, ControllerChange change )
{
    m_listeners.Call( &SignInListener::OnControllerChanged, user, controller, change );
}

} // namespace Vorl
