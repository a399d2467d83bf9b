#pragma once

#include <vorl/base/UtfString.h>
#include <vorl/base/Vector.h>
#include <vorl/math/Quaternion.h>
#include <vorl/math/Vector4.h>
#include <vorl/reflection/ReflectedPtr.h>

namespace Vorl
{
template<class T>
class TypeBuilder;
}

/// The particle core: systems of techniques, each of which emits, moves and ages particles by its components.
/// It follows the rendering library in its names and exceptions. ParticleSystem.h is the place to begin.
namespace ParticleCore
{

using Vorl::UniquePtr;
using Vorl::UtfString;
using Vorl::UtfStringView;
using Vorl::Vector;
using Vorl::Math::Quaternion;
using Vorl::Math::Vector3;

/// Red, green, blue and alpha.
using Colour = Vorl::Math::Vector4;

class Particle;
class ParticleTechnique;

/// Gives single particles a will of their own: each has a copy of those that its technique has as templates.
class ParticleBehaviour : public Vorl::SelfAware<ParticleBehaviour>
{
public:
    static constexpr const char* cKind = "Behaviour";

    virtual void tearDown( ParticleTechnique& ) {}

    virtual void process( ParticleTechnique&, Particle&, float /*seconds*/ ) {}

    virtual void initForExpiration( ParticleTechnique&, Particle&, float /*seconds*/ ) {}

    static void Describe( auto& ) {}
};

/// Components that are owned; a copy of the list has copies of them.
template<class T>
struct ComponentList : Vector<UniquePtr<T>>
{
    ComponentList() = default;
    ComponentList( ComponentList&& ) = default;
    ComponentList& operator=( ComponentList&& ) = default;

    ComponentList( const ComponentList& other )
        : Vector<UniquePtr<T>>()
    {
        for ( const UniquePtr<T>& component : other )
            if ( UniquePtr<T> copy = Vorl::CloneUnique( component ) )
                this->push_back( std::move( copy ) );
    }

    ComponentList& operator=( const ComponentList& other ) { return *this = ComponentList( other ); }
};

/// What of a particle is used in every step.
struct HotRecord
{
    Vector3 position;
    Vector3 direction; ///< its length is the speed
    float timeToLive = 10;
    float fullTimeToLive = 10;
    Colour colour{ 1, 1, 1, 1 };

    bool expiresIn( float seconds ) const { return seconds > timeToLive; }

    /// From 0 at its emission to 1 at its end.
    float getAge() const { return fullTimeToLive > 0 ? 1 - timeToLive / fullTimeToLive : 1; }
};

/// The rest.
struct ColdRecord
{
    Vector3 dimensions;
    Colour initialColour{ 1, 1, 1, 1 };
    ComponentList<ParticleBehaviour> behaviours;
};

/// The records of a technique's visual particles, side by side.
struct ParticleDataBlock
{
    Vector<HotRecord> hot;
    Vector<ColdRecord> cold;
};

} // namespace ParticleCore
