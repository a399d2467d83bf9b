#pragma once

#include <cstdint>

#include <vorl/base/StringHash.h>

namespace Vorl
{

class AudioBuffer;

/// Fades a generated sound in when it begins, and out once it has been released. It shapes the sound's buffers one
/// after the other; they hold 16-bit mono samples.
class AmplitudeEnvelope
{
public:
    static constexpr const char* cEnabled = "amp_env_enabled";
    static constexpr const char* cAttack = "amp_env_attack";
    static constexpr const char* cRelease = "amp_env_release";

    /// False for a name other than the three. The times, in seconds, are fixed by the first Apply.
    bool SetParameter( UtfStringView name, float value );

    void Release();
    void Apply( AudioBuffer& buffer );

    /// Whether all that follows is silence.
    bool IsOver() const { return m_enabled && m_stage == Stage::Finished; }

private:
    enum class Stage
    {
        Idle,
        Attack,
        Sustain,
        Release,
        Finished
    };

    /// Goes on with a ramp of a length from a frame on, and moves that behind it. True when the ramp is complete.
    bool Ramp( AudioBuffer& buffer, std::int64_t& frame, std::int64_t length, float from, float to );

    float m_attackTime = 0;
    float m_releaseTime = 0;
    std::int64_t m_attackSamples = 0;
    std::int64_t m_releaseSamples = 0;
    std::int64_t m_samplesProcessed = 0; ///< of the present ramp
    Stage m_stage = Stage::Idle;
    bool m_enabled = false;
    bool m_released = false;
};

} // namespace Vorl
