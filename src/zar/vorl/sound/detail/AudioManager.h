#pragma once

#include <vorl/base/UnorderedMap.h>
#include <vorl/memory/SharedPtr.h>
#include <vorl/sound/AudioBufferCallback.h>
#include <vorl/sound/definition/SoundDef.h>

namespace Vorl
{

class AudioAbstract;
class AudioBufferCache;

/// Makes the kind of source that a definition asks for, within the definition's limits, and keeps each by its group
/// until it has stopped. What cannot be made is null. It belongs to the main thread.
class AudioManager
{
public:
    static constexpr std::uint8_t cAllSubmixes = 255;

    explicit AudioManager( AudioAbstract& audio );

    /// Stops its sources, and gives them a second to end.
    ~AudioManager();

    /// Generates the sound through the callback, or else by the definition's synthesiser if it has one.
    SharedPtr<AudioSource> CreateSource( const SharedPtr<const SoundDef>& definition,
        const AudioSynthParameters& parameters, SharedPtr<AudioBufferCallbackAbstract> callback = {} );

    /// Plays that file, whatever the definition lists.
    SharedPtr<AudioSource> CreateSourceCopy(
        const SharedPtr<const SoundDef>& definition, UtfStringView file );

    /// Has the loader's worker read what the plays of a definition will need.
    void Precache( const SoundDef& definition );

    /// Forgets the sources that have stopped, and lets the time of the limits pass.
    void Update( float seconds );

    void StopAll( std::uint8_t submix = cAllSubmixes );

    /// Forgets all sources; those that have not stopped are left to the device.
    void Clear();

    std::size_t GetGroupSourceCount( IdString group ) const;
    std::size_t GetInstanceCount( const SoundDef& definition ) const;

private:
    /// A start that still counts against the limit of its definition.
    struct Start
    {
        IdString name;
        float secondsLeft;
    };

    template<class Make>
    SharedPtr<AudioSource> Create( const SoundDef& definition, UtfStringView file, Make make );

    bool CanStart( const SoundDef& definition ) const;
    SharedPtr<AudioSource> MakeSampled( const SharedPtr<const SoundDef>& definition, UtfStringView file );
    SharedPtr<AudioSource> MakeGenerated( const SharedPtr<const SoundDef>& definition, UtfStringView file,
        const AudioSynthParameters& parameters, SharedPtr<AudioBufferCallbackAbstract> callback );

    AudioAbstract& m_audio;
    SharedPtr<AudioBufferCache> m_cache; ///< shared with the jobs that fill it
    UnorderedMap<IdString, Vector<SharedPtr<AudioSource>>> m_groups;
    Vector<Start> m_starts;
    FlatSet<UtfString> m_unknownModels; ///< those that have been told
};

} // namespace Vorl
