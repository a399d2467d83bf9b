#pragma once

#include <vorl/movement/AffectorDesc.h>

namespace Vorl
{

class AffectorComponent;

/// An affector at work.
class Affector
{
public:
    Affector( UniquePtr<AffectorLambda> itsLambda, bool isRemoved, AffectorComponent* itsOwner = nullptr );
    /// With a lambda of its own.
    Affector( const Affector& other );
    virtual ~Affector() = default;

    static void Describe( TypeBuilder<Affector>& type );

    UniquePtr<AffectorLambda> lambda;
    bool removeOnCompletion;
    AffectorComponent* owner;
};

/// The affectors of an entity. Copies have their own, and it is stored like an AffectorDesc, timers and all.
///
///     world.GetOrCreateComponent<AffectorComponent>( lamp )->Add( MakeUnique<LightPulseAffector>() );
class AffectorComponent
{
public:
    AffectorComponent() = default;
    AffectorComponent( const AffectorComponent& other );

    AffectorComponent( AffectorComponent&& other ) noexcept { Take( other ); }

    AffectorComponent& operator=( AffectorComponent other ) noexcept
    {
        Take( other );
        return *this;
    }

    /// Null adds nothing.
    void Add( UniquePtr<AffectorLambda> lambda, bool removeOnCompletion = true );

    const Vector<UniquePtr<Affector>>& GetAffectors() const { return m_affectors; }

    /// Calls those that are not completed, and removes the completed ones that are to go.
    void Update( World& world, Entity ent, float dt );

    void Unpack( const AffectorDesc& description );
    void Pack( AffectorDesc& description ) const;

    static void Describe( TypeBuilder<AffectorComponent>& type );

private:
    void Take( AffectorComponent& other );

    Vector<UniquePtr<Affector>> m_affectors;
};

} // namespace Vorl
