#pragma once

#include "Contacts.h"

namespace physx::detail
{

/// Up to four pairs of bodies that touch, none of which is in two of them. They are solved at once, one in each lane,
/// again and again until the impulses fit together.
class Quartet
{
public:
    Quartet() = default;

    /// Of one to four touches. `contacts` has room for as many as the one with the most has.
    Quartet( std::span<const Touch> touches, Contacts* contacts );

    std::size_t GetContactCount() const { return m_contacts.size(); }

    /// Finds the contacts, and gives the bodies the impulses of the last step.
    void Begin( Motion* motions, const btContactSolverInfo& info );

    void SolveFriction( Motion* motions, std::size_t round ) { Solve( motions, round, true, false ); }

    void SolveNormals( Motion* motions, std::size_t round ) { Solve( motions, round, false, true ); }

    /// One after the other, which costs less and takes a little longer to come to rest.
    void SolveBoth( Motion* motions, std::size_t round ) { Solve( motions, round, true, true ); }

    void End() const { Contacts::Store( m_touches, m_contacts ); }

private:
    void Solve( Motion* motions, std::size_t round, bool ofFriction, bool ofNormals );

    std::span<const Touch> m_touches;
    std::span<Contacts> m_contacts;
    Contacts::Shares m_shares{};
    float m_pushTurn = 0;  ///< the share of a push's turn that bodies make
    bool m_isDeep = false; ///< in each other
};

} // namespace physx::detail
