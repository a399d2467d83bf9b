#pragma once

#include <vorl/drawing/FlatRenderableViewer.h>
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

private:
    const SynchronizableRenderable* m_parent;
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
                queue.Add( child, child.ChooseGroup(), *record.node, { rows[0].w, rows[1].w, rows[2].w } );
        }
    }
};

/// The material of a name. One that is missing is reported, and the error material stands in for it.
SharedPtr<Material> LoadMaterialOrError( IdString name );

/// The same without a report, for a name that has been asked for before.
SharedPtr<Material> ReloadMaterialOrError( StringHash name );

} // namespace Vorl
