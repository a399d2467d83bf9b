#pragma once

#include "Touch.h"

namespace physx::detail
{

/// Bodies that touch each other, directly or over others. They wake and sleep together, and no two islands share a body
/// that can move. Bodies are known by the numbers of their motions.
class Islands
{
public:
    /// A range of touches that are sorted by islands.
    struct Range
    {
        std::uint32_t first, end;
    };

    /// Makes each body an island of its own, that sleeps.
    void Begin( std::size_t motionCount );

    void Join( std::uint32_t a, std::uint32_t b ) { m_parents[Find( a )] = Find( b ); }

    /// Once all are joined: wakes the island of a body.
    void Wake( std::uint32_t body ) { m_isAwake[Find( body )] = true; }

    bool IsAwake( std::uint32_t body ) { return m_isAwake[Find( body )]; }

    /// Once all are joined: notes that the island of a body touches what has no mass to move.
    void Hold( std::uint32_t body ) { m_isHeld[Find( body )] = true; }

    bool IsHeld( std::uint32_t body ) { return m_isHeld[Find( body )]; }

    /// Once all are joined: notes that the island of a body touches what is moved by hand.
    void Press( std::uint32_t body ) { m_isPressed[Find( body )] = true; }

    bool IsPressed( std::uint32_t body ) { return m_isPressed[Find( body )]; }

    /// Sorts the touches with contacts of those that are awake, and answers where each island has its own.
    std::span<const Range> Sort( std::span<const std::vector<Touch>> found, std::vector<Touch>& sorted );

private:
    std::uint32_t Find( std::uint32_t body )
    {
        while ( m_parents[body] != body )
            body = m_parents[body] = m_parents[m_parents[body]];
        return body;
    }

    std::vector<std::uint32_t>
        m_parents; ///< another body in the island; itself for the one that stands for all
    std::vector<std::uint8_t> m_isAwake, m_isHeld, m_isPressed; ///< for those
    std::vector<std::uint32_t> m_places;
    std::vector<Range> m_ranges;
};

} // namespace physx::detail
