#pragma once

#include <vorl/base/Vector.h>
#include <vorl/memory/SharedPtr.h>
#include <vorl/memory/UniquePtr.h>
#include <vorl/sound/AudioBufferCallback.h>
#include <vorl/sound/detail/synth/AmplitudeEnvelope.h>

namespace Vorl
{

class AudioFileMetadata;
class AudioFileWav;
class PTree;

/// Clicks at random, between "min_latency" and "max_latency" seconds apart, until "stop" is other than 0. The click
/// is a 16-bit mono WAV file. It takes the parameters of an AmplitudeEnvelope too.
class GeigerCounterBufferCallback : public AudioBufferCallbackAbstract
{
public:
    /// What the parameters lack is looked for in the defaults.
    GeigerCounterBufferCallback(
        UtfStringView filePath, const AudioSynthParameters& parameters, const PTree& defaults );
    ~GeigerCounterBufferCallback() override;

    bool FillBuffer( AudioBuffer& buffer, AudioSource& source ) override;
    bool SetParameter( UtfStringView name, float value ) override;

protected:
    GeigerCounterBufferCallback( UtfStringView filePath, float minLatency, float maxLatency );

    void ReadEnvelope( const AudioSynthParameters& parameters, const PTree& defaults );

    /// "stop", and what the envelope knows.
    bool SetCommonParameter( UtfStringView name, float value );

    struct Context
    {
        std::int64_t m_latency = 0; ///< frames from the start of the next buffer to the next click
        float m_interval = 2;       ///< the seconds that were drawn last
        float m_advance = 0;        ///< seconds by which the next click is to come earlier
    };

    Context m_context;
    float m_minLatency;
    float m_maxLatency;

private:
    void Schedule( const AudioBuffer& buffer );
    void OpenFile( AudioSource& source );
    void MixClicks( AudioBuffer& buffer );

    UtfString m_filePath;
    UniquePtr<AudioFileWav> m_file;                ///< null where it cannot be played
    SharedPtr<const AudioFileMetadata> m_metadata; ///< of the file as it was opened
    bool m_hasTriedFile = false;

    /// For each click the frames that have sounded; below 0, how far into the next buffer it begins.
    Vector<std::int64_t> m_samples;
    bool m_stopping = false;
    AmplitudeEnvelope m_envelope;
};

/// Clicks evenly, "latency" seconds apart.
class AudioPulsarBufferCallback final : public GeigerCounterBufferCallback
{
public:
    AudioPulsarBufferCallback(
        UtfStringView filePath, const AudioSynthParameters& parameters, const PTree& defaults );

    bool SetParameter( UtfStringView name, float value ) override;
};

} // namespace Vorl
