#include <vorl/sound/detail/MusicPlayerEmulator.h>

#include <vorl/base/EraseIf.h>
#include <vorl/base/StringFormat.h>
#include <vorl/report/ReadingScope.h>
#include <vorl/sound/AudioAbstract.h>
#include <vorl/sound/AudioSource.h>
#include <vorl/sound/SoundLibrary.h>
#include <vorl/sound/detail/AudioLoader.h>
#include <vorl/sound/detail/AudioManager.h>
#include <vorl/sound/detail/PickOther.h>
#include <vorl/sound/detail/SoundLog.h>

namespace Vorl
{

namespace
{

constexpr const char* cSubmix = "music";

constinit PlaylistFinder g_playlistFinder = nullptr;

SharedPtr<const PlaylistDef> FindPlaylist( UtfStringView name )
{
    return g_playlistFinder && !name.empty() ? g_playlistFinder( name ) : nullptr;
}

} // namespace

bool FilePlaylistFinder( PlaylistFinder finder )
{
    g_playlistFinder = finder;
    return true;
}

void MusicPlayerEmulator::ApplyVolume( float volume )
{
    if ( m_audio )
        m_audio->SetSubmixVolume( cSubmix, volume );
}

float MusicPlayerEmulator::GetVolume() const
{
    return m_audio ? m_audio->GetSubmixVolume( cSubmix ) : 0;
}

UtfString MusicPlayerEmulator::GetStatusText() const
{
    UtfString text = m_playlistName.empty() ? "" : StringFormat( "PLAYING: %s - ", m_playlistName.c_str() );
    text += m_trackName;
    if ( !m_pendingPlaylist.empty() )
        text += StringFormat( " -> %s in %.2f sec.", m_pendingPlaylist.c_str(), m_fadeTimeLeft );
    return text + "\n";
}

void MusicPlayerEmulator::Update( float seconds )
{
    if ( !m_audio )
        return;
    MusicPlayerBase::Update( seconds );
    if ( m_isRefused && !m_audio->GetLoader().IsRefused( m_trackName ) )
    {
        m_isRefused = false;
        m_needsTrack = m_isOpening = true;
    }
    if ( m_needsTrack && ( m_state == State::NothingSelected || m_state == State::Playing ) )
        Play();
}

void MusicPlayerEmulator::Detach()
{
    StopTrack();
    m_manager = nullptr;
    m_audio = nullptr;
}

void MusicPlayerEmulator::PlayPlaylist( const UtfString& name )
{
    if ( !FindPlaylist( name ) )
        Assert( Message( "Trying to play invalid music playlist: ", name ) );
    const std::uint32_t request = ++m_requests;
    UtfString remapped = Remap( name );
    // What a listener has selected meanwhile is the later wish.
    if ( request == m_requests && ( remapped != m_playlistName || !HasTrack() ) )
    {
        m_playlistName = std::move( remapped );
        m_needsTrack = true;
        m_isOpening = m_isRefused = false;
    }
}

void MusicPlayerEmulator::Play()
{
    VORL_ASSERT( m_audio != nullptr );
    if ( !m_audio )
        return;
    m_needsTrack |= !HasTrack();
    if ( m_needsTrack )
    {
        if ( m_audio->GetFreeVoiceCount() != 0 )
            StartNextTrack();
        return;
    }
    if ( m_track->GetState() == AudioSource::AUDIO_STATE_PAUSED )
        m_audio->Resume( m_track );
    else
        SoundLog( "SND|Music already playing: '", m_playlistName, "' playlist." );
    m_state = State::Playing;
}

bool MusicPlayerEmulator::HasTrack() const
{
    return m_track && !m_track->IsStopped();
}

void MusicPlayerEmulator::StartNextTrack()
{
    // Where no track begins, the next request begins one.
    m_state = State::NothingSelected;
    m_needsTrack = m_isRefused = false;
    StopTrack();
    const SharedPtr<const PlaylistDef> playlist = FindPlaylist( m_playlistName );
    if ( !playlist )
        return;
    const ReadingScope scope( "playlist ", m_playlistName );
    const Vector<UtfString>& tracks = playlist->tracks;
    if ( tracks.empty() )
        return Assert( "it != playlist.end()" );
    if ( !m_isOpening )
        m_trackName = PickTrack( tracks );
    AudioLoader& loader = m_audio->GetLoader();
    m_isOpening = !loader.Prepare( m_trackName );
    if ( m_isOpening )
    {
        m_needsTrack = true;
        m_state = State::Playing; // it can be faded out already
        return;
    }
    if ( loader.IsRefused( m_trackName ) )
    {
        m_isRefused = loader.IsRefused( PickTrack( tracks ) ); // and so are all others
        m_needsTrack = !m_isRefused;
        if ( m_needsTrack )
            m_state = State::Playing;
        return;
    }

    const auto definition = MakeShared<SoundDef>( m_trackName.View() );
    definition->volume = playlist->volume;
    definition->AddEntry( m_trackName );
    m_track = m_manager->CreateSourceCopy( definition, definition->PickEntry() );
    if ( !m_track )
        return;
    m_track->SetStoppedCallback( [this]( AudioSource& ) { OnTrackEnded(); } );
    SoundLog( "SND|Music play: ", m_trackName, " of '", m_playlistName, "' playlist." );
    if ( m_audio->Play( m_track, SoundLibrary::s_musicSubmix, 0, 0 ) == AudioAbstract::PlayResult::Started )
        m_state = State::Playing;
}

/// At random, but not the last one, nor one that cannot be read while there are others.
UtfString MusicPlayerEmulator::PickTrack( const Vector<UtfString>& tracks ) const
{
    Vector<UtfString> readable = tracks;
    EraseIf( readable, [this]( const UtfString& track ) { return m_audio->GetLoader().IsRefused( track ); } );
    const Vector<UtfString>& choice = readable.empty() ? tracks : readable;
    return choice[PickOther( choice.size(), std::ranges::find( choice, m_trackName ) - choice.begin() )];
}

void MusicPlayerEmulator::OnTrackEnded()
{
    m_needsTrack = true;
    SoundLog( "SND|Music restart." );
}

void MusicPlayerEmulator::StopTrack()
{
    const SharedPtr<AudioSource> track = std::exchange( m_track, nullptr );
    if ( !track )
        return;
    track->SetStoppedCallback( nullptr );
    if ( !track->IsStopped() )
    {
        SoundLog( "SND|Music stop." );
        m_audio->Stop( track );
    }
}

void MusicPlayerEmulator::Pause()
{
    VORL_ASSERT( m_audio != nullptr );
    if ( !m_audio )
        return;
    SoundLog( "SND|Music pause: '", m_playlistName, "' playlist." );
    m_audio->Pause( m_track );
}

} // namespace Vorl
