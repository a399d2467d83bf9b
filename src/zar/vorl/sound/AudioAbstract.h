#pragma once

#include <functional>
#include <optional>

#include <vorl/base/Vector.h>
#include <vorl/memory/SharedPtr.h>
#include <vorl/sound/AudioInitDesc.h>
#include <vorl/sound/detail/AudioFormat.h>

namespace Vorl
{

class AudioBuffer;
class AudioBufferCallbackAbstract;
class AudioLoader;
class AudioSource;
class DistanceCurveFactory;
class MixModifiers;
class SeekableStream;
struct AudioEmitter;
struct SoundDef;
struct SpatialMix;

/// The sound device: it makes buffers and sources, lends them voices, and has a volume for each submix. Game code
/// plays through the SoundLibrary. It belongs to the main thread, and outlives all that it has made.
///
/// Submixes are numbered from 1 in the order of the graph; 0 is the master.
class AudioAbstract
{
public:
    enum class PlayResult : std::uint32_t
    {
        Started,
        Failed, ///< there is no source, or no voice could be made for it
        NoFreeVoice,
        StoppedAtOnce
    };

    enum class ResumeResult : std::uint32_t
    {
        Resumed,
        StoppedForLackOfVoice,
        WasStopped
    };

    enum class ReleaseResult : std::uint32_t
    {
        Released,
        SourcesPlay,
        VoicesAreActive
    };

    virtual ~AudioAbstract() = default;

    /// Answers 0, or the code of what failed.
    virtual std::int32_t Initialize( const AudioInitDesc& desc ) = 0;

    virtual void OnTick( float seconds ) = 0;

    /// Stops all sounds and gives them a second to end.
    virtual void Shutdown() = 0;

    /// From now on no source is made.
    virtual void MarkDeviceLost() {}

    /// Ticks until `areOver` holds, for a second at most. Answers the milliseconds that it took, or nothing.
    virtual std::optional<int> WaitForSounds( const std::function<bool()>& areOver, float tickSeconds ) = 0;

    /// Forgets all sources and emitters; without force only when none of them is in use.
    virtual ReleaseResult ReleaseAllSources( bool force ) = 0;

    /// A stream is read into the buffer from its start. Any thread may call it.
    virtual SharedPtr<AudioBuffer> CreateBuffer(
        const AudioFormat& format, std::int64_t size, SeekableStream* stream = nullptr ) = 0;

    // Null once the device is lost.
    virtual SharedPtr<AudioSource> CreateSourceForBuffer(
        SharedPtr<const SoundDef> definition, SharedPtr<AudioBuffer> buffer ) = 0;
    virtual SharedPtr<AudioSource> CreateSourceWithCallback( SharedPtr<const SoundDef> definition,
        const AudioFormat& format, SharedPtr<AudioBufferCallbackAbstract> callback ) = 0;

    /// A source whose stream the caller gives it.
    virtual SharedPtr<AudioSource> CreateStreamSource(
        SharedPtr<const SoundDef> definition, const AudioFormat& format ) = 0;

    /// Takes a source's voice and stream; one that has not stopped is reported and stopped.
    virtual void DestroySource( const SharedPtr<AudioSource>& source ) = 0;

    virtual PlayResult Play( const SharedPtr<AudioSource>& source, std::uint8_t submix,
        std::uint8_t voiceFlags, float startTime ) = 0;
    virtual void Stop( const SharedPtr<AudioSource>& source ) = 0;
    virtual void Pause( const SharedPtr<AudioSource>& source ) = 0;
    virtual ResumeResult Resume( const SharedPtr<AudioSource>& source ) = 0;

    /// Resumes the paused sounds that are not streamed.
    virtual void ResumePausedSounds( bool resume ) = 0;

    /// Gives a source a voice on a submix. One that had a voice on another gives that back, and stops.
    virtual bool AssignChannel( AudioSource& source, std::uint8_t submix, std::uint8_t voiceFlags ) = 0;
    virtual void ReleaseChannel( AudioSource& source ) = 0;

    /// Destroys the voices that wait for another sound.
    virtual void ReleaseCachedVoices() = 0;

    virtual std::size_t GetActiveVoiceCount() const = 0;
    virtual std::size_t GetReleasedVoiceCount() const = 0;
    virtual std::size_t GetFreeVoiceCount() const = 0;

    /// Null, and the id stays as it is, where the device places no sounds.
    virtual SharedPtr<AudioEmitter> AddEmitter( std::uint32_t& id ) = 0;

    /// Gives a source the gains of an emitter's place now, and first a voice on "sfx" if it has none.
    virtual void Sync3dSource( const AudioEmitter& emitter, AudioSource& source ) = 0;

    /// The listeners and the speakers.
    virtual SpatialMix& GetSpatialMix() = 0;

    /// Has every tick log where the sounds are and how loud.
    virtual void SetSpatialDump( bool enabled ) = 0;

    /// Where the curves that are made from now on fall silent.
    virtual void SetMaxDistance( float distance ) = 0;
    virtual float GetMaxDistance() const = 0;
    virtual void SetDefaultDistanceCurve( float referenceDistance, float rolloffFactor ) = 0;
    virtual DistanceCurveFactory* GetDistanceCurveFactory() = 0;

    void SetMasterVolume( float volume ) { SetSubmixVolume( "master", volume ); }

    float GetMasterVolume() { return GetSubmixVolume( "master" ); }

    /// From 0 to 1. What is heard is this times the gain; an unknown name is reported.
    virtual void SetSubmixVolume( UtfStringView name, float volume ) = 0;
    virtual float GetSubmixVolume( UtfStringView name ) = 0;

    /// What the mix modifiers make of a submix.
    virtual void SetSubmixGain( UtfStringView name, float gain ) = 0;

    virtual std::uint8_t GetSubmixIndex( UtfStringView ) { return 0; }

    virtual const Vector<UtfString>& GetSubmixNames() const = 0;

    /// A gauge for each submix, for debugging displays.
    virtual UtfString GetVolumeReport() { return {}; }

    virtual std::uint32_t GetSampleRate() const = 0;
    virtual MixModifiers& GetMixModifiers() = 0;
    virtual AudioLoader& GetLoader() = 0;
};

} // namespace Vorl
