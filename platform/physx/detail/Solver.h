#pragma once

#include "../PxScene.h"
#include "Islands.h"
#include "Quartet.h"

#include <memory>

namespace physx::detail
{

/// Solves contacts side by side, in an order that follows from the bodies' names and the age of their contacts alone.
/// It is another one in each step, as stacks lean towards what is always solved first. Touches are shared out in
/// colours: no two of a colour in an island share a body that moves, so that they can be solved at once. Small islands
/// are taken together, each lot on one thread; a large one is shared out itself.
class Solver
{
public:
    explicit Solver( const PxParallelRunner& runner )
        : m_runner( runner )
    {
    }

    /// Changes the motions. The first one is that of all that has no mass to move.
    void Run( std::span<Touch> touches, std::span<const Islands::Range> islands, std::span<Motion> motions,
        const btContactSolverInfo& info );

private:
    /// Quartets in a row that can be solved at once.
    struct Colour
    {
        std::uint32_t first, end;
    };

    /// Which is a lot of its own.
    bool IsHighStack( const Islands::Range& island ) const;

    void SolveLot( std::span<const Islands::Range> islands );
    void SolveLarge( const Islands::Range& island );

    std::vector<Colour> Arrange( std::span<const Islands::Range> islands );

    /// Answers how many touches each colour has. The last colours have one each.
    void Paint( std::span<const Touch> touches, std::uint32_t* colours, std::vector<std::uint32_t>& sizes );

    const PxParallelRunner& m_runner;
    std::span<Touch> m_touches;
    Motion* m_motions = nullptr;
    const btContactSolverInfo* m_info = nullptr;

    // Places for each touch or motion, so that lots share them out without asking.
    std::vector<std::uint32_t> m_colours;
    std::vector<std::uint64_t> m_used; ///< the colours that a body has
    std::vector<Touch> m_sorted;
    std::vector<Quartet> m_quartets;
    std::unique_ptr<std::byte[]> m_contacts;
    std::size_t m_room = 0; ///< for contacts
};

} // namespace physx::detail
