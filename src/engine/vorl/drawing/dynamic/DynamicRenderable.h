#pragma once

#include <vorl/drawing/ChildRenderable.h>
#include <vorl/drawing/dynamic/DynamicBuffers.h>
#include <vorl/drawing/dynamic/DynamicRenderableRegion.h>

namespace Vorl
{

/// Draws one region from the buffers of its parent.
struct RegionDynamicRenderable final : ChildRenderable
{
    using ChildRenderable::ChildRenderable;

    DynamicRenderableRegion region;
};

/// Shows the geometry of a DynamicGeometryComponent, whose commands call it. All of it belongs to the render side.
class DynamicRenderable final : public SynchronizableRenderable
{
public:
    /// Drops all that it had. Null leaves it without geometry.
    void InitBuffers( SharedPtr<DynamicBuffers> buffers );

    /// A change: either the set that has been handed over, or geometry to copy. The regions lie inside the buffers.
    void TakeChange( int set, SystemGeometry geometry, std::span<const DynamicRenderableRegion> regions );

    /// One that is not there is passed over.
    void SetRegionMaterial( std::size_t index, IdString material );

    /// Once a frame: copies what the regions cover of the last change, and puts them in their place.
    void PrepareRegions();

    std::span<const RegionDynamicRenderable> GetChildren() const { return m_regions; }

    void GetRenderOperation( Ogre::RenderOperation& ) const override;

    void Release() override;

private:
    void SetRegions( std::span<const DynamicRenderableRegion> regions );
    void CopyBuffers( const SystemGeometry& source );

    SharedPtr<DynamicBuffers> m_buffers;
    Ogre::VertexBufferBinding m_binding;
    std::vector<RegionDynamicRenderable> m_regions;
    SystemGeometry m_toCopy;
    std::vector<DynamicRenderableRegion>
        m_waitingRegions; ///< of a change that came before there were buffers
};

} // namespace Vorl
