#include "Quartet.h"

#include <algorithm>
#include <utility>

#include <BulletCollision/NarrowPhaseCollision/btPersistentManifold.h>
#include <BulletDynamics/ConstraintSolver/btContactSolverInfo.h>

namespace physx::detail
{

namespace
{

/// How the two bodies of each pair move.
class Sides
{
public:
    using Field = Lanes Motion::*;

    Sides( std::span<const Touch> touches, const Motion* motions, const Contacts::Shares& shares, Field way,
        Field turn )
        : m_inverseMassA( Load( touches, motions, &Touch::a, way, m_linearA ) )
        , m_inverseMassB( Load( touches, motions, &Touch::b, way, m_linearB ) )
        , m_shares( shares )
    {
        Load( touches, motions, &Touch::a, turn, m_spinA );
        Load( touches, motions, &Touch::b, turn, m_spinB );
    }

    /// The same pairs in another field, which holds no masses.
    Sides( std::span<const Touch> touches, const Motion* motions, Field way, Field turn, const Sides& other )
        : Sides( touches, motions, other.m_shares, way, turn )
    {
        m_inverseMassA = other.m_inverseMassA;
        m_inverseMassB = other.m_inverseMassB;
    }

    void Store( std::span<const Touch> touches, Motion* motions, Field way, Field turn ) const
    {
        Store( touches, motions, &Touch::a, way, m_linearA, m_inverseMassA );
        Store( touches, motions, &Touch::b, way, m_linearB, m_inverseMassB );
        Store( touches, motions, &Touch::a, turn, m_spinA, Lanes() );
        Store( touches, motions, &Touch::b, turn, m_spinB, Lanes() );
    }

    /// With the impulses of the last step.
    void Begin( const Contacts& contacts )
    {
        for ( const Contacts::Row* row : { &contacts.normal, &contacts.along, &contacts.across } )
            Apply( *row, row->impulse );
    }

    void SolveFriction( Contacts& contacts )
    {
        // It is as strong in every direction.
        Contacts::Row &alongRow = contacts.along, &acrossRow = contacts.across;
        Lanes along = alongRow.impulse + alongRow.mass * ( alongRow.speed - GetSpeed( alongRow ) ),
              across = acrossRow.impulse + acrossRow.mass * ( acrossRow.speed - GetSpeed( acrossRow ) );
        const Lanes most = contacts.friction * contacts.normal.impulse,
                    squared = along * along + across * across;
        if ( const LaneMask slides = squared > most * most; IsAny( slides ) )
        {
            const Lanes share = slides ? most / Sqrt( squared ) : Spread( 1 );
            along *= share;
            across *= share;
        }
        Apply( alongRow, along - std::exchange( alongRow.impulse, along ) );
        Apply( acrossRow, across - std::exchange( acrossRow.impulse, across ) );
    }

    void SolveNormal( Contacts& contacts )
    {
        Contacts::Row& row = contacts.normal;
        const Lanes wanted = row.impulse + row.mass * ( row.speed - GetSpeed( row ) );
        const Lanes impulse = wanted > Lanes() ? wanted : Lanes();
        Apply( row, impulse - std::exchange( row.impulse, impulse ) );
    }

    /// Bodies turn only by a share of what is found here. If that were not counted, a body that seems to turn out of
    /// the ground would be pressed into it by those above.
    void SolvePush( Contacts& contacts, float turnShare )
    {
        const Contacts::Row& row = contacts.normal;
        const Lanes wanted =
            contacts.pushImpulse + contacts.pushMass * ( contacts.pushSpeed - GetSpeed( row, turnShare ) );
        const Lanes impulse = contacts.pushSpeed != Lanes() && wanted > Lanes() ? wanted : Lanes();
        Apply( row, impulse - std::exchange( contacts.pushImpulse, impulse ) );
    }

private:
    /// How fast they part in a direction.
    Lanes GetSpeed( const Contacts::Row& row, float turnShare = 1 ) const
    {
        return row.direction.Dot( m_linearA - m_linearB ) +
               ( row.armA.Dot( m_spinA ) + row.armB.Dot( m_spinB ) ) * turnShare;
    }

    void Apply( const Contacts::Row& row, const Lanes& impulse )
    {
        const Lanes impulseA = impulse * m_shares.a, impulseB = impulse * m_shares.b;
        m_linearA = m_linearA + row.direction * ( impulseA * m_inverseMassA );
        m_linearB = m_linearB - row.direction * ( impulseB * m_inverseMassB );
        m_spinA = m_spinA + row.armA * impulseA;
        m_spinB = m_spinB + row.armB * impulseB;
    }

    static Lanes Load( std::span<const Touch> touches, const Motion* motions, std::uint32_t Touch::*side,
        Field field, Vectors& vectors )
    {
        Lanes rows[4]{};
        for ( std::size_t lane = 0; lane < touches.size(); ++lane )
            rows[lane] = motions[touches[lane].*side].*field;
        Transpose( rows[0], rows[1], rows[2], rows[3] );
        vectors = { rows[0], rows[1], rows[2] };
        return rows[3];
    }

    static void Store( std::span<const Touch> touches, Motion* motions, std::uint32_t Touch::*side,
        Field field, const Vectors& vectors, const Lanes& last )
    {
        Lanes rows[4] = { vectors.x, vectors.y, vectors.z, last };
        Transpose( rows[0], rows[1], rows[2], rows[3] );
        for ( std::size_t lane = 0; lane < touches.size(); ++lane )
            if ( const std::uint32_t motion = touches[lane].*side;
                 motion != 0 ) // that one others read meanwhile
                motions[motion].*field = rows[lane];
    }

    Vectors m_linearA, m_linearB, m_spinA, m_spinB;
    Lanes m_inverseMassA, m_inverseMassB;
    Contacts::Shares m_shares;
};

} // namespace

Quartet::Quartet( std::span<const Touch> touches, Contacts* contacts )
    : m_touches( touches )
    , m_contacts( contacts, std::ranges::max( touches, {}, &Touch::contactCount ).contactCount )
{
}

void Quartet::Begin( Motion* motions, const btContactSolverInfo& info )
{
    m_shares = Contacts::Make( m_touches, m_contacts, info );
    m_pushTurn = info.m_splitImpulseTurnErp;
    Sides sides( m_touches, motions, m_shares, &Motion::linear, &Motion::spin );
    for ( const Contacts& contacts : m_contacts )
    {
        sides.Begin( contacts );
        m_isDeep |= IsAny( contacts.pushSpeed != Lanes() );
    }
    sides.Store( m_touches, motions, &Motion::linear, &Motion::spin );
}

void Quartet::Solve( Motion* motions, std::size_t round, bool ofFriction, bool ofNormals )
{
    // Each round begins at another corner, and goes round the other way. Those that are not there are passed over, so
    // that a pair with few contacts does not notice which others it is with.
    const auto visit = [&]( const auto& solve )
    {
        for ( std::size_t i = 0; i < MANIFOLD_CACHE_SIZE; ++i )
            if ( const std::size_t contact = ( round & 1 ? round + i : round - i ) % MANIFOLD_CACHE_SIZE;
                 contact < m_contacts.size() )
                solve( m_contacts[contact] );
    };
    Sides sides( m_touches, motions, m_shares, &Motion::linear, &Motion::spin );
    if ( ofFriction )
        visit( [&]( Contacts& contacts ) { sides.SolveFriction( contacts ); } );
    if ( ofNormals )
        visit( [&]( Contacts& contacts ) { sides.SolveNormal( contacts ); } );
    sides.Store( m_touches, motions, &Motion::linear, &Motion::spin );
    if ( !m_isDeep || !ofNormals )
        return;
    Sides pushes( m_touches, motions, &Motion::push, &Motion::turn, sides );
    visit( [&]( Contacts& contacts ) { pushes.SolvePush( contacts, m_pushTurn ); } );
    pushes.Store( m_touches, motions, &Motion::push, &Motion::turn );
}

} // namespace physx::detail
