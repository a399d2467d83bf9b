#pragma once

#include <vorl/sound/AudioSource.h>

namespace Vorl
{

class AudioVoiceXAudio2;

/// A source that plays on a voice of the mixer. What fails there is reported, and its code answered.
class AudioSourceXAudio2 final : public AudioSource
{
public:
    using AudioSource::AudioSource;
    ~AudioSourceXAudio2() override;

    void SetChannel( SharedPtr<AudioVoice> voice ) override;

private:
    // AudioSource calls these only while it has a voice.
    std::int32_t StartVoice() override;
    std::int32_t StopVoice() override;
    std::int32_t PauseVoice() override;
    std::int32_t ResumeVoice() override;
    std::int32_t SubmitBuffer(
        const AudioBuffer& buffer, bool last, bool loop, std::int64_t playBegin ) override;
    void ApplyVolume() override;
    void UpdatePosition() override;

    std::int32_t SubmitWholeSound();
    AudioVoiceXAudio2& GetVoiceXAudio2() const;

    SharedPtr<AudioBuffer> m_silence; ///< keeps a sound apart from the one that its voice played before
};

} // namespace Vorl
