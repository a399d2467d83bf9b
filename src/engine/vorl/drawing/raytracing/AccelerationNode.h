#pragma once

#include <contrib/ogre/render/AccelerationStructure.h>
#include <vorl/drawing/GpuMemoryAllocator.h>
#include <vorl/drawing/PassSubmitEntry.h>
#include <vorl/math/Matrix4.h>

namespace Vorl
{

/// One part of one thing that rays can hit in one frame. It becomes an instance.
struct AccelerationNode
{
    /// Rays see the groups up to this one.
    static constexpr std::uint8_t cLastGroup = 59;

    PassSubmitEntry entry; ///< its group is the mask of the instance
    const Math::Matrix4* transform;
    bool isSimulated; ///< rays see it move
    /// Where its vertices are in the world, once they have been baked.
    GpuAllocation<Ogre::HardwareVertexBuffer> baked;
};

/// Makes a structure for the geometry, or fits the one that is there to it. It ends up null unless that is a list of
/// triangles whose vertices begin with their positions as floats, and the card traces rays.
void FitAccelerationStructure(
    Ogre::AccelerationStructurePtr& structure, const Ogre::RenderOperation& geometry );

} // namespace Vorl
