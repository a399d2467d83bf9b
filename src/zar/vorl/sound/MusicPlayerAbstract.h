#pragma once

#include <vorl/base/UtfString.h>
#include <vorl/memory/SharedPtr.h>

namespace Vorl
{

struct PlaylistDef;

/// Answers the playlist of a name, or null.
using PlaylistFinder = SharedPtr<const PlaylistDef> ( * )( UtfStringView name );

/// Tells the music player, while static objects are constructed, where playlists come from. Always true.
bool FilePlaylistFinder( PlaylistFinder finder );

/// May have another playlist played than the one that was selected.
class MusicPlayerListener
{
public:
    virtual ~MusicPlayerListener() = default;
    virtual UtfString RemapPlaylist( const UtfString& name ) = 0;
};

/// Plays the tracks of one playlist after another on the submix "music", whose volume is its own. It belongs to the
/// main thread.
///
///     GetSoundLibrary()->GetMusicPlayer()->SelectPlaylist( "battle", 2.0f );
class MusicPlayerAbstract
{
public:
    enum class Input : std::int32_t
    {
        StopNow = 0,
        Play = 1,
        FadeOutAndStop = 3,
        FadeOutAndSwitch = 4,
        FadeFinished = 5
    };

    virtual ~MusicPlayerAbstract() = default;

    /// What plays fades out over so many seconds first. Music that has been stopped stays silent until Resume.
    virtual void SelectPlaylist( UtfString name, float fadeTime ) = 0;

    virtual void HandleInput( Input input ) = 0;

    void Resume() { HandleInput( Input::Play ); }

    /// Over two seconds; the track is paused then.
    void FadeOut() { HandleInput( Input::FadeOutAndStop ); }

    /// Fades and ducking come back to it.
    virtual void SetVolume( float volume ) = 0;
    virtual float GetVolume() const = 0;

    /// Lowers the volume to the duck volume until Unduck, which leaves alone one that somebody has set meanwhile.
    virtual void Duck() = 0;
    virtual void Unduck() = 0;
    virtual void SetDuckVolume( float volume ) = 0;

    virtual void AddListener( MusicPlayerListener* listener ) = 0;
    virtual void RemoveListener( MusicPlayerListener* listener ) = 0;

    /// One line for debugging displays.
    virtual UtfString GetStatusText() const = 0;

    virtual void Update( float seconds ) = 0;

    /// Stops for good; due before the device ends.
    virtual void Detach() = 0;
};

} // namespace Vorl
