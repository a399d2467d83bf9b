#pragma once

#include <vorl/base/Vector.h>

namespace Vorl
{

/// Which of a few things, known by their numbers, come before which others. It never holds a circle: what is
/// required first wins.
class PartialOrder
{
public:
    explicit PartialOrder( int count );

    /// Lets one come before the other. False when that contradicts what was required before.
    bool Require( int first, int second );

    /// All numbers in an order that meets the requirements; of those that could come next, the lowest does.
    Vector<int> Sort() const;

private:
    bool Precedes( int first, int second ) const { return m_precedes[first * m_count + second]; }

    int m_count;
    Vector<bool> m_precedes; ///< for every pair, also through others; each precedes itself
};

} // namespace Vorl
