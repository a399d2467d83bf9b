#pragma once

#include <vorl/action/ActionMap.h>

namespace Vorl
{

/// The order in which the composites of a map run: each after those whose results it reads. Those that read
/// each other in a ring are reported, and run in the order of the list.
class CompositeOrder
{
public:
    /// Indices into the list, without those of empty pairs. They are found anew only when the list has changed.
    const Vector<std::size_t>& Get( const Vector<ActionMap::CompositePair>& composites );

private:
    Vector<SharedPtr<CompositeAction>> m_known; ///< held, so that no other comes to have their address
    Vector<std::size_t> m_order;
};

} // namespace Vorl
