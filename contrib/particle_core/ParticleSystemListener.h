#pragma once

#include <vorl/base/StringHash.h>

namespace ParticleCore
{

class ParticleSystem;
class ParticleTechnique;

struct ParticleSystemEvent
{
    enum Code
    {
        attaching = 0,
        attached = 1,
        preparing = 2,
        prepared = 3,
        starting = 4,
        started = 5,
        stopping = 6,
        stopped = 7,
        resuming = 10,
        resumed = 11,
        deleting = 12,
        lodTransition = 13, ///< a technique becomes the level of detail
        noParticlesLeft = 16
    };

    Code code;
    Vorl::UtfStringView sourceName;     ///< of the technique, or else of the system
    ParticleTechnique* sourceTechnique; ///< null for the events of the system
};

class ParticleSystemListener
{
public:
    virtual ~ParticleSystemListener() = default;
    virtual void handleEvent( ParticleSystem* system, const ParticleSystemEvent& event ) = 0;
};

} // namespace ParticleCore
