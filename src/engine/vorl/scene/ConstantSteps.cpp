#include <vorl/scene/ConstantSteps.h>

#include <vorl/report/Report.h>
#include <vorl/scene/Renderable.h>
#include <vorl/scene/RenderableComponent.h>
#include <vorl/world/TransformComponent.h>

namespace Vorl
{

const Math::Transform& GetPlaceToDraw( const TransformComponent* transform )
{
    static constexpr Math::Transform cIdentity;
    if ( !transform )
        return cIdentity;
    constexpr float cShortest = 0.99f, cLongest = 1.01f;
    const float square = Dot( transform->world.orientation, transform->world.orientation );
    if ( !( square > cShortest * cShortest && square < cLongest * cLongest ) ) [[unlikely]]
        Assert( "Abs( t.m_orient.Norm() - 1.0f ) < 0.01f" );
    return transform->world;
}

void ExtractConstants( FrameNode& node, RenderableComponent* component, const Math::Transform& place,
    ConcurrentPageAllocator& memory )
{
    static const RenderableCustomParameters cNone;
    const RenderableCustomParameters& parameters = component ? component->GetCustomParameters() : cNone;
    FrameBlock block( memory, MeasureConstants( parameters, &place ) );
    node.SetConstants( WriteConstants( block, parameters, &place ) );
    if ( !component )
        return;
    node.userFlags = component->GetUserFlags();
    node.isTeleported = component->ConsumeTeleportRequest();
    // An assignment to the component has not told the renderable.
    node.m_renderable->m_visibilityMask = component->GetVisibilityMask();
    node.m_renderable->m_renderQueueGroup = component->GetRenderGroup();
}

void WriteFrameConstants(
    const FramePreparePair& pair, FrameNode& node, ConcurrentPageAllocator& memory, float blend )
{
    const ConstantList newer = pair.newer->GetConstants();
    FrameBlock block( memory, MeasureBlendedConstants( newer ) );
    node.SetConstants( BlendConstants( block, pair.older->GetConstants(), newer, pair.GetWeights( blend ) ) );

    SynchronizableRenderable& renderable = *node.m_renderable;
    renderable.m_constants = node.GetConstants();
    for ( const ConstantEntry& entry : renderable.m_constants )
        if ( entry.role == ConstantRole::PoseTransforms )
        {
            renderable.m_worldTransforms = entry.GetElements<Math::Matrix4>().data();
            renderable.m_numWorldTransforms = entry.m_count;
        }
        else if ( entry.role == ConstantRole::WorldTransform )
            renderable.m_auxTransforms = entry.GetElements<Math::Matrix4>().data();
}

Math::Transform WriteParticleFrameConstants(
    const FramePreparePair& pair, FrameNode& node, ConcurrentPageAllocator& memory, float blend )
{
    // The pose is the first entry.
    const auto getPose = []( const FrameNode* of )
    { return of->GetConstants()[0].GetElements<Math::Transform>()[0]; };
    const ConstantList rest = pair.newer->GetConstants().subspan( 1 );
    node.SetConstants( {} );
    if ( !rest.empty() ) // mostly it is, and the workers need not meet at the memory
    {
        FrameBlock block( memory, MeasureBlendedConstants( rest ) );
        node.SetConstants( CopyConstants( block, rest ) );
    }
    node.m_renderable->m_constants = node.GetConstants();
    return Math::Transform::Blend(
        getPose( pair.older ), getPose( pair.newer ), pair.GetWeights( blend ).transforms );
}

} // namespace Vorl
