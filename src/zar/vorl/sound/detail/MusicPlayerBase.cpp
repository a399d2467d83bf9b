#include <vorl/sound/detail/MusicPlayerBase.h>

#include <vorl/sound/detail/SoundLog.h>

namespace Vorl
{

constexpr float cStopFadeTime = 2;

/// After so long the end of a paused track has sounded, and is not heard when the volume comes back.
constexpr float cRestoreTime = 0.05f;

void MusicPlayerBase::SelectPlaylist( UtfString name, float fadeTime )
{
    SoundLog( "SelectPlaylist( ", name, " )" );
    SoundLog( "  fadeTime = ", fadeTime );
    if ( IsFading() )
        m_pendingPlaylist = std::move( name );
    else if ( m_state != State::Playing )
    {
        m_pendingPlaylist.clear();
        m_currentPlaylist = name;
        PlayPlaylist( name );
    }
    else if ( name != m_currentPlaylist )
    {
        m_fadeTimeLeft = std::max( 0.0f, fadeTime );
        m_pendingPlaylist = std::move( name );
        HandleInput( Input::FadeOutAndSwitch );
    }
}

void MusicPlayerBase::HandleInput( Input input )
{
    switch ( input )
    {
    case Input::Play:
        return HandlePlay();
    case Input::FadeFinished:
        return HandleInput( IsFading() ? Input::StopNow : Input::FadeOutAndStop );
    case Input::StopNow:
        if ( m_state == State::Playing )
            BeginFade( State::FadingToStop ); // notes the volume that is to come back
        if ( IsFading() )
        {
            Pause();
            m_state = State::Stopped;
            m_secondsToRestore = cRestoreTime;
        }
        return;
    case Input::FadeOutAndStop:
        if ( m_state == State::Playing )
            m_fadeTimeLeft = cStopFadeTime;
        return BeginFade( State::FadingToStop );
    case Input::FadeOutAndSwitch:
        if ( m_state == State::Stopped )
            VORL_ASSERT( false );
        return BeginFade( State::FadingToSwitch );
    }
    VORL_ASSERT( !"Wrong input!" );
}

void MusicPlayerBase::SetVolume( float volume )
{
    m_savedVolume = volume;
    // A fade takes it up in its next step.
    if ( !IsFading() )
        ApplyVolume( volume );
}

void MusicPlayerBase::BeginFade( State state )
{
    if ( m_state == State::Playing )
    {
        m_fadeTime = m_fadeTimeLeft;
        if ( !m_ducked )
            m_savedVolume = GetVolume();
    }
    if ( m_state == State::Playing || IsFading() )
        m_state = state;
}

void MusicPlayerBase::RestoreVolume()
{
    if ( std::exchange( m_secondsToRestore, 0.0f ) > 0 )
        ApplyVolume( GetRestingVolume() );
}

void MusicPlayerBase::HandlePlay()
{
    RestoreVolume();
    if ( m_state == State::FadingToStop && !m_pendingPlaylist.empty() )
        m_state = State::FadingToSwitch;
    else if ( m_state == State::FadingToStop )
    {
        ApplyVolume( GetRestingVolume() );
        m_state = State::Playing;
    }
    else if ( m_state == State::FadingToSwitch && m_fadeTimeLeft <= 0 )
    {
        SwitchToPending();
        ApplyVolume( GetRestingVolume() );
        // Should no track begin, the fade is over all the same.
        m_state = State::NothingSelected;
        Play();
    }
    else if ( m_state == State::Stopped || m_state == State::NothingSelected )
    {
        SwitchToPending();
        m_state = State::NothingSelected;
        Play();
    }
}

void MusicPlayerBase::SwitchToPending()
{
    // A listener may select yet another.
    while ( !m_pendingPlaylist.empty() )
    {
        m_currentPlaylist = std::exchange( m_pendingPlaylist, {} );
        PlayPlaylist( UtfString( m_currentPlaylist ) );
        if ( m_pendingPlaylist == m_currentPlaylist )
            m_pendingPlaylist.clear();
    }
}

void MusicPlayerBase::Update( float seconds )
{
    if ( m_secondsToRestore > 0 && m_secondsToRestore <= seconds )
        RestoreVolume();
    m_secondsToRestore -= std::min( m_secondsToRestore, seconds );
    if ( !IsFading() )
        return;
    if ( m_state == State::FadingToSwitch && m_fadeTimeLeft <= 0 )
        return HandlePlay();
    m_fadeTimeLeft = std::max( m_fadeTimeLeft - seconds, 0.0f );
    if ( m_state == State::FadingToStop && m_fadeTimeLeft == 0 )
        return HandleInput( Input::FadeFinished );
    ApplyVolume( GetRestingVolume() * std::min( m_fadeTimeLeft / m_fadeTime, 1.0f ) );
    // The old track ends here, and not in the frame in which the volume is back.
    if ( m_fadeTimeLeft == 0 )
        Pause();
}

void MusicPlayerBase::Duck()
{
    if ( !m_ducked && !IsFading() )
    {
        RestoreVolume();
        m_savedVolume = GetVolume();
        ApplyVolume( std::min( m_savedVolume, m_duckVolume ) );
    }
    m_ducked = true;
}

void MusicPlayerBase::Unduck()
{
    if ( std::exchange( m_ducked, false ) && !IsFading() && GetVolume() == m_duckVolume )
        ApplyVolume( m_savedVolume );
}

void MusicPlayerBase::SetDuckVolume( float volume )
{
    // Unduck knows by it that nobody has set another.
    const bool isHeard = m_ducked && !IsFading() && GetVolume() == m_duckVolume;
    m_duckVolume = volume;
    if ( isHeard )
        ApplyVolume( GetRestingVolume() );
}

void MusicPlayerBase::RemoveListener( MusicPlayerListener* listener )
{
    while ( m_listeners.Remove( *listener ) )
        continue;
}

UtfString MusicPlayerBase::Remap( UtfString name ) const
{
    m_listeners.Call( [&]( MusicPlayerListener& listener ) { name = listener.RemapPlaylist( name ); } );
    return name;
}

} // namespace Vorl
