#pragma once

#include <vorl/base/Map.h>
#include <vorl/memory/ProfilingPolymorphicAllocator.h>
#include <vorl/sound/AudioAbstract.h>
#include <vorl/sound/MixModifiers.h>
#include <vorl/sound/detail/SpatialMix.h>

namespace Vorl
{

class AudioVoice;
class Vfs;

/// What all devices share: the sources that play, the pool of voices, the emitters, the loader and the tick.
class AudioBase : public AudioAbstract
{
public:
    AudioBase( Vfs* vfs, std::uint16_t maxVoiceCount );
    ~AudioBase() override;

    std::int32_t Initialize( const AudioInitDesc& desc ) override;
    void OnTick( float seconds ) override;
    void Shutdown() override;
    std::optional<int> WaitForSounds( const std::function<bool()>& areOver, float tickSeconds ) override;
    ReleaseResult ReleaseAllSources( bool force ) override;
    void DestroySource( const SharedPtr<AudioSource>& source ) override;

    PlayResult Play( const SharedPtr<AudioSource>& source, std::uint8_t submix, std::uint8_t voiceFlags,
        float startTime ) override;
    void Stop( const SharedPtr<AudioSource>& source ) override;
    void Pause( const SharedPtr<AudioSource>& source ) override;
    ResumeResult Resume( const SharedPtr<AudioSource>& source ) override;
    void ResumePausedSounds( bool resume ) override;

    const Vector<UtfString>& GetSubmixNames() const override { return m_submixNames; }

    std::uint32_t GetSampleRate() const override { return m_sampleRate; }

    MixModifiers& GetMixModifiers() override { return m_mixModifiers; }

    AudioLoader& GetLoader() override { return *m_loader; }

    // AudioBaseVoices.cpp
    bool AssignChannel( AudioSource& source, std::uint8_t submix, std::uint8_t voiceFlags ) override;
    void ReleaseChannel( AudioSource& source ) override;

    void ReleaseCachedVoices() override { m_voicesReleased.clear(); }

    std::size_t GetActiveVoiceCount() const override { return m_voicesActive.size(); }

    std::size_t GetReleasedVoiceCount() const override { return m_voicesReleased.size(); }

    std::size_t GetFreeVoiceCount() const override { return m_maxVoiceCount - m_voicesActive.size(); }

    // AudioBaseEmitters.cpp
    SharedPtr<AudioEmitter> AddEmitter( std::uint32_t& id ) override;
    void Sync3dSource( const AudioEmitter& emitter, AudioSource& source ) override;

    SpatialMix& GetSpatialMix() override { return m_spatialMix; }

    void SetSpatialDump( bool enabled ) override { m_dumpsSpatialState = enabled; }

    void SetMaxDistance( float distance ) override;

    float GetMaxDistance() const override { return m_maxDistance; }

    void SetDefaultDistanceCurve( float referenceDistance, float rolloffFactor ) override;
    DistanceCurveFactory* GetDistanceCurveFactory() override;

protected:
    virtual SharedPtr<AudioEmitter> CreateEmitter() = 0;
    virtual SharedPtr<AudioVoice> _CreateVoice(
        const AudioFormat& format, std::uint8_t submix, std::uint8_t flags ) = 0;

    /// Gives every placed sound its gains.
    void Audio3dSync();

    ProfilingPolymorphicAllocator m_allocator{ "audio" }; ///< of the samples
    UniquePtr<AudioLoader> m_loader;
    Vector<UtfString> m_submixNames;
    std::uint32_t m_sampleRate = 0;
    SpatialMix m_spatialMix;
    float m_maxDistance = 1;
    UniquePtr<DistanceCurveFactory> m_distanceCurveFactory;

private:
    using Sources = Vector<SharedPtr<AudioSource>>;

    void UpdateSources( Sources& sources, float seconds );
    SharedPtr<AudioVoice> GetOrCreateVoice(
        const AudioFormat& format, std::uint8_t submix, std::uint8_t flags );
    SharedPtr<AudioVoice> TakeReleasedVoice(
        const AudioFormat& format, std::uint8_t submix, std::uint8_t flags );
    void RemoveDeadEmitters();
    void ComputeSpatialMatrix( AudioVoice& voice, const AudioEmitter& emitter ) const;
    const DistanceCurve& GetCurve( const AudioEmitter& emitter ) const;
    void DumpSpatialState() const;

    Vfs* m_vfs;
    const std::uint16_t m_maxVoiceCount;
    Vector<SharedPtr<AudioVoice>> m_voicesActive;
    Vector<SharedPtr<AudioVoice>> m_voicesReleased;
    Sources m_sounds;  ///< those that play from one buffer
    Sources m_streams; ///< the others
    Map<std::uint32_t, SharedPtr<AudioEmitter>> m_emitters;
    std::uint32_t m_lastEmitterId = 0;
    const DistanceCurve* m_defaultDistanceCurve = nullptr;
    bool m_dumpsSpatialState = false;
    MixModifiers m_mixModifiers{ *this };
};

} // namespace Vorl
