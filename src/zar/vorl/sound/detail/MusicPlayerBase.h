#pragma once

#include <vorl/base/ListenerList.h>
#include <vorl/sound/MusicPlayerAbstract.h>

namespace Vorl
{

/// The fades, the switches between playlists and the ducking of a music player, however it plays its tracks.
class MusicPlayerBase : public MusicPlayerAbstract
{
public:
    void SelectPlaylist( UtfString name, float fadeTime ) override;
    void HandleInput( Input input ) override;
    void SetVolume( float volume ) override;
    void Duck() override;
    void Unduck() override;

    void SetDuckVolume( float volume ) override;

    void AddListener( MusicPlayerListener* listener ) override { m_listeners.Add( *listener ); }

    void RemoveListener( MusicPlayerListener* listener ) override;
    void Update( float seconds ) override;

protected:
    enum class State
    {
        NothingSelected,
        Playing,
        FadingToStop,
        FadingToSwitch,
        Stopped ///< the track is paused
    };

    /// What is heard from now on, whoever wants it.
    virtual void ApplyVolume( float volume ) = 0;

    /// Begins or resumes a track, and sets the state if that works.
    virtual void Play() = 0;
    virtual void Pause() = 0;

    /// The next track is to be one of this playlist.
    virtual void PlayPlaylist( const UtfString& name ) = 0;

    /// Passes a name through the listeners, which may call the player.
    UtfString Remap( UtfString name ) const;

    State m_state = State::NothingSelected;
    UtfString m_pendingPlaylist;
    float m_fadeTimeLeft = 0;

private:
    bool IsFading() const { return m_state == State::FadingToStop || m_state == State::FadingToSwitch; }

    void HandlePlay();
    void BeginFade( State state );
    void SwitchToPending();

    /// Undoes the last fade, if that is still due.
    void RestoreVolume();

    /// The volume from which a fade begins, and to which it returns.
    float GetRestingVolume() const
    {
        return m_ducked ? std::min( m_savedVolume, m_duckVolume ) : m_savedVolume;
    }

    ListenerList<MusicPlayerListener> m_listeners;
    UtfString m_currentPlaylist;
    float m_fadeTime = 0;
    float m_savedVolume = 1; ///< without fades and ducking
    float m_duckVolume = 0.2f;
    bool m_ducked = false;
    float m_secondsToRestore = 0; ///< above 0 while the last fade is to be undone
};

} // namespace Vorl
