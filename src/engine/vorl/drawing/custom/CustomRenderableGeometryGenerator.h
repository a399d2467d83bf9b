#pragma once

#include <vorl/reflection/SelfAwareType.h>

namespace Vorl
{

class CustomRenderable;

/// What the game tells a generator. Derived classes are copied, so they are filed and name this as their base.
struct CustomRenderableData : SelfAware<CustomRenderableData>
{
    static void Describe( TypeBuilder<CustomRenderableData>& ) {}
};

/// Makes geometry on the render side. Each renderable has a copy of its own, and many run at once, on the workers.
///
///     void Generate( CustomRenderable& renderable, const CustomRenderableData* older, ... ) override
///     {
///         CustomRenderableChild& child = renderable.AddChild( m_layout, 3, 0 );
///         child.SetMaterial( m_material );
///         std::ranges::copy( corners, child.GetVertices<Vertex>().begin() );
///     }
class CustomRenderableGeometryGenerator : public SelfAware<CustomRenderableGeometryGenerator>
{
public:
    /// Gives a renderable without children new ones, for the moment between two data, of which either may be null:
    /// at a `blend` of 1 only the newer counts. What it throws is reported, and the renderable shows nothing.
    virtual void Generate( CustomRenderable& renderable, const CustomRenderableData* olderData,
        const CustomRenderableData* newerData, float blend ) = 0;

    static void Describe( TypeBuilder<CustomRenderableGeometryGenerator>& ) {}
};

} // namespace Vorl
