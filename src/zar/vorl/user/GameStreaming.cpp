#include <vorl/user/GameStreaming.h>

#include <vorl/base/StringFormat.h>
#include <vorl/report/Report.h>
#include <vorl/base/OutsideText.h>

namespace Vorl
{

GameStreaming::GameStreaming( StreamingPlatform platform )
    : m_platform( platform )
{
    const auto addTemplate = [this]( const UtfString& name ) {
        GameStreaming::AddScene( { name + "_scene", name } );
    };
    for ( int options = 1; options <= int( cMaxOptions ); ++options )
        addTemplate( StringFormat( "template_%d", options ) );
    addTemplate( "taptap" );
    addTemplate( "taptap_vote" );
}

void GameStreaming::SetCallbacks(
    CommandCallback command, OptionsCallback options, SessionEndedCallback ended )
{
    auto callbacks = MakeShared<Callbacks>( std::move( command ), std::move( options ), std::move( ended ) );
    {
        const std::lock_guard lock( m_callbacksMutex );
        m_callbacks.swap( callbacks );
    }
    const std::lock_guard callUnderWay( m_commandMutex );
}

void GameStreaming::ClearCallbacks()
{
    SetCallbacks( {}, {}, {} );
}

SharedPtr<GameStreaming::Callbacks> GameStreaming::GetCallbacks() const
{
    const std::lock_guard lock( m_callbacksMutex );
    return m_callbacks;
}

bool GameStreaming::HasCommandCallback() const
{
    const std::lock_guard lock( m_callbacksMutex );
    return bool( m_callbacks->command );
}

void GameStreaming::CallCommand( const UtfString& action, const UtfString& user )
{
    const std::lock_guard lock( m_commandMutex );
    try
    {
        if ( const SharedPtr<Callbacks> callbacks = GetCallbacks(); callbacks->command )
            callbacks->command( action, user, 0 );
    }
    catch ( const std::exception& exception )
    {
        Assert(
            Message( "ERROR: the command callback failed: ", WithoutControlCharacters( exception.what() ) ) );
    }
}

void GameStreaming::AddScene( GameStreamingScene scene )
{
    const UtfString name = scene.name;
    if ( !m_scenes.try_emplace( name, std::move( scene ) ).second )
        LogInfo( Message( "GameStreaming::AddScene - scene already exist :", name ) );
}

void GameStreaming::RemoveScene( const UtfString& name )
{
    if ( const auto found = m_scenes.find( name ); found != m_scenes.end() )
        m_scenes.erase( found );
    else
        LogInfo( Message( "GameStreaming::RemoveScene - does not exist :", name ) );
}

void GameStreaming::AddParticipant( GameStreamingParticipant participant )
{
    if ( !m_participants.try_emplace( participant.id, std::move( participant.name ) ).second )
        LogInfo( Message( "GameStreaming::AddParticipant - participant already exist :", participant.id ) );
}

void GameStreaming::RemoveParticipant( std::int32_t id )
{
    if ( !m_participants.erase( id ) )
        LogInfo( Message( "GameStreaming::RemoveParticipant - does not exist :", id ) );
}

} // namespace Vorl
