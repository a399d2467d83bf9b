#include <vorl/scene/RenderableComponent.h>

#include <vorl/reflection/TypeBuilder.h>
#include <vorl/scene/Renderable.h>
#include <vorl/scene/UserRenderableFlagIds.h>

namespace Vorl
{

RenderableComponent::Link& RenderableComponent::Link::operator=( const Link& )
{
    isDirty = true;
    return *this;
}

RenderableComponent::Link& RenderableComponent::Link::operator=( Link&& other ) noexcept
{
    isDirty = !other.renderable || other.isDirty;
    if ( other.renderable )
    {
        renderable = std::exchange( other.renderable, nullptr );
        scene = std::exchange( other.scene, nullptr );
        entity = other.entity;
    }
    return *this;
}

void RenderableComponent::SetRenderGroup( std::uint8_t group )
{
    m_renderGroup = group;
    if ( m_link.renderable )
        m_link.renderable->m_renderQueueGroup = group;
}

void RenderableComponent::SetVisibilityMask( std::uint32_t mask )
{
    m_visibilityMask = mask;
    if ( m_link.renderable )
        m_link.renderable->m_visibilityMask = mask;
}

void RenderableComponent::Describe( TypeBuilder<RenderableComponent>& type )
{
    using C = RenderableComponent;
    type.Field( "renderable_custom_parameters", &C::m_customParameters );
    type.Field( "entity", &C::m_link, &Link::entity );
    type.Field( "visibility_mask", &C::m_visibilityMask );
    type.Field( "flags", &C::m_flags );
    type.Field( "user_flags", &C::m_userFlags ).Serializer<&UserFlagsSerializer>();
    type.Field( "render_group", &C::m_renderGroup );
    type.FieldAs<std::uint8_t>( "type", &C::m_type );
    type.Field( "teleport_on_next_synchronize", &C::m_teleportOnNextSynchronize );
    type.RestIsRunTime();
}

void RenderableProxyExtractCallbackHolder::Describe( TypeBuilder<RenderableProxyExtractCallbackHolder>& type )
{
    type.RestIsRunTime();
}

static const bool s_filed = FileTypes<RenderableComponent, RenderableProxyExtractCallbackHolder>();

} // namespace Vorl
