#include <vorl/scene/RenderableFunctionTable.h>

#include <vorl/base/SingletonFactory.h>
#include <vorl/scene/GraphicsScene.h>
#include <vorl/scene/RenderableComponent.h>

namespace Vorl
{

bool ViewQuery::Accepts( const RenderableComponent& component ) const
{
    const std::uint32_t wanted = isShadowView ? RF_VISIBLE | RF_CAST_SHADOWS : RF_VISIBLE;
    return ( component.GetFlags() & wanted ) == wanted && ( component.GetVisibilityMask() & cameraBit );
}

void RenderableFunctionTable::OnDetached( SynchronizableRenderable& renderable, RenderableComponent* )
{
    m_scene.GetCommandBuffer().Emplace<RemoveRenderableGraphicsCmd>( &renderable );
}

Vector<RenderableKindFactory>& GetFiledRenderableKinds()
{
    return *GetSingleton<Vector<RenderableKindFactory>>();
}

} // namespace Vorl
