#pragma once

#include <vorl/base/Vector.h>
#include <vorl/gui/item/GuiGeometry.h>
#include <vorl/math/Matrix3.h>

namespace Vorl
{

/// Where the layout has put the items in their parents, in two sets that take turns: this frame's, and that of the
/// frame before. Each item has a slot with one pose of each.
class GuiPoses
{
public:
    int GetCurrentSet() const { return m_currentSet; }

    /// The current set becomes the one before, and the new one begins as a copy of it.
    void BeginFrame();

    /// Stores a current pose; a slot of -1 is given one.
    void Set( int& slot, const GuiTransform& pose );
    void Release( int slot );

    /// -1 where the slot has no pose in that set.
    int GetIndex( int slot, int set ) const;

    /// An index out of range is reported and gives the identity.
    Math::Matrix3 Get( int index ) const;

private:
    Vector<Optional<GuiTransform>> m_poses; ///< slot after slot
    Vector<int> m_changedSlots;
    Vector<int> m_freeSlots;
    int m_currentSet = 0;
};

} // namespace Vorl
