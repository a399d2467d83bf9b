#pragma once

#include <atomic>

#include <vorl/base/Map.h>
#include <vorl/base/UtfString.h>

namespace Vorl
{

class AudioAbstract;

/// Submixes by name, and the factors that their volumes get for a while.
struct MixModifierDef
{
    UtfString name;
    Map<UtfString, float> gains;
};

/// The modifiers that are in force: it fades them in and out, and tells the device their product for each submix.
class MixModifiers
{
public:
    explicit MixModifiers( AudioAbstract& audio )
        : m_audio( audio )
    {
    }

    /// The handle of a modifier that is yet to start; from any thread.
    std::uint64_t ReserveHandle() { return m_nextHandle++; }

    /// A gain for a submix that there is not is reported and left out; one that is not from 0 to 1 is reported and
    /// limited.
    void StartModifier( std::uint64_t handle, const MixModifierDef& definition, float fadeTime );

    /// One that has only partly faded in takes that part of the time.
    void StopModifier( std::uint64_t handle, float fadeTime );

    void Update( float seconds );

private:
    struct MixModifierInstance
    {
        void Step( float seconds );

        Map<UtfString, float> targetGains;
        float fadeTime = 0;
        float elapsed = 0;
        float strength = 0; ///< how far the gains have gone from 1 to their targets
        float strengthAtStop = 0;
        bool active = true;
    };

    Map<UtfString, float> CheckGains( const MixModifierDef& definition ) const;

    AudioAbstract& m_audio;
    Map<std::uint64_t, MixModifierInstance> m_modifiers;
    std::atomic<std::uint64_t> m_nextHandle = 0;
};

} // namespace Vorl
