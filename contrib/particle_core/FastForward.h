#pragma once

namespace ParticleCore
{

/// What a system has behind it when it starts. Files have "2" or "2 0.1".
struct FastForward
{
    float time = 0;
    float step = 0; ///< of which it consists; one that is too short is not set

    static void Describe( auto& type )
    {
        type.Field( "time", &FastForward::time );
        type.Field( "step", &FastForward::step );
    }
};

} // namespace ParticleCore
