#pragma once

#include <pcg_random.hpp>

#include <vorl/base/UtfString.h>

namespace Vorl
{

/// Random numbers. Each thread has a generator of its own, so that drawing takes no lock:
///
///     const int dice = Random::Instance().GetInt( 1, 6 );
///     const float angle = RandomFloat( 0, 360 );
class Random : private pcg64_fast
{
public:
    /// The calling thread's generator.
    static Random& Instance();

    /// Starts from the clock's seconds: generators made within one second draw the same numbers.
    Random();

    /// Starts where a seed says; of its two lowest bits both are always set.
    explicit Random( std::uint64_t seed )
        : pcg64_fast( seed )
    {
    }

    /// A number from `min` to `max`, both included.
    int GetInt( int min, int max );

    /// A number from `min` to `max`; by rounding `max` itself can come out.
    float GetFloat( float min, float max );

    /// What makes another generator go on with the same numbers.
    UtfString GetState() const;

    /// Goes on from there; false, and nothing changes, when the text is no state of this kind of generator.
    bool SetState( UtfStringView text );
};

/// A number from `min` to `max` from the calling thread's generator.
float RandomFloat( float min, float max );

} // namespace Vorl
