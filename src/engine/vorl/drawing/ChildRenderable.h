#pragma once

#include <vorl/drawing/FlatRenderableViewer.h>
#include <vorl/resource/ResourceHandle.h>
#include <vorl/scene/RenderableFrameNodeMemory.h>
#include <vorl/scene/SimpleRenderable.h>

namespace Vorl
{

/// A piece that is drawn for a renderable which is not drawn itself. Parameters that it lacks are its parent's.
class ChildRenderable : public SimpleRenderable
{
public:
    explicit ChildRenderable( const SynchronizableRenderable& parent );

    std::span<const float> GetCustomParameter( IdString name ) const override;
    int GetNumCustomParameters() const override;
    std::size_t FillPassNodes( PassSubmitEntry* entries, std::size_t count ) const override;

    /// Its own group; where that is the default, its parent's; where that is too, its material's.
    std::uint8_t ChooseGroup() const;

    /// Puts it where its parent is in this frame.
    void TakeTransformsOfParent();

    /// Shows a material, or the error material in its place while there is none.
    void ShowMaterial( ResourceHandle<Material> source );

    /// Takes the latest one, if that has changed: once a frame.
    void FollowMaterial();

    IdString GetMaterialName() const { return m_source.GetName(); }

    /// The middle of its geometry, in the parent's space: by this it is ordered.
    Math::Vector3 m_centre;

private:
    const SynchronizableRenderable* m_parent;
    ResourceHandle<Material> m_source;
};

/// The viewer of a kind whose renderables have `GetChildren()`.
template<class Parent>
struct ChildrenViewer final : OldRenderableViewer
{
    void ViewCollect( ViewQueue& queue, std::span<const VisibleRecord> records ) const override
    {
        for ( const VisibleRecord& record : records )
        {
            const auto& rows = record.renderable->m_worldTransforms->rows;
            for ( const ChildRenderable& child :
                static_cast<const Parent*>( record.renderable )->GetChildren() )
            {
                const Math::Vector4 centre( child.m_centre.x, child.m_centre.y, child.m_centre.z, 1 );
                const auto along = [&]( int row ) { return ( rows[row] * centre ).Sum(); };
                queue.Add( child, child.ChooseGroup(), *record.node, { along( 0 ), along( 1 ), along( 2 ) } );
            }
        }
    }
};

} // namespace Vorl
