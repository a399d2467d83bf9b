#pragma once

#include <vorl/sound/detail/MusicPlayerBase.h>

namespace Vorl
{

class AudioAbstract;
class AudioManager;
class AudioSource;

/// The music player that streams its tracks like any other sound. The loader's worker looks at a new file first, which
/// takes longer than a frame. Tracks that cannot be read are passed over. When none is left, it is silent until the
/// next request, or until the file of the last one has changed.
class MusicPlayerEmulator final : public MusicPlayerBase
{
public:
    MusicPlayerEmulator( AudioManager& manager, AudioAbstract& audio )
        : m_manager( &manager )
        , m_audio( &audio )
    {
    }

    ~MusicPlayerEmulator() override { Detach(); }

    float GetVolume() const override;
    UtfString GetStatusText() const override;
    void Update( float seconds ) override;
    void Detach() override;

private:
    void ApplyVolume( float volume ) override;
    void Play() override;
    void Pause() override;
    void PlayPlaylist( const UtfString& name ) override;

    bool HasTrack() const;
    void StartNextTrack();
    UtfString PickTrack( const Vector<UtfString>& tracks ) const;
    void StopTrack();
    void OnTrackEnded();

    AudioManager* m_manager; ///< both are null after Detach
    AudioAbstract* m_audio;
    SharedPtr<AudioSource> m_track;
    UtfString m_playlistName; ///< as the listeners have remapped it
    UtfString m_trackName;
    std::uint32_t m_requests = 0;
    bool m_needsTrack = false;
    bool m_isOpening = false; ///< the track that is needed has been chosen
    bool m_isRefused = false; ///< the track that was needed cannot be read
};

} // namespace Vorl
