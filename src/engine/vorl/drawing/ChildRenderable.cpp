#include <vorl/drawing/ChildRenderable.h>

#include <vorl/material/Material.h>

namespace Vorl
{

ChildRenderable::ChildRenderable( const SynchronizableRenderable& parent )
    : m_parent( &parent )
{
    m_renderableType = parent.GetRenderableType();
    m_entityId = parent.m_entityId;
    m_numWorldTransforms = 1;
}

std::span<const float> ChildRenderable::GetCustomParameter( IdString name ) const
{
    const std::span<const float> own = SimpleRenderable::GetCustomParameter( name );
    return own.empty() ? m_parent->GetCustomParameter( name ) : own;
}

int ChildRenderable::GetNumCustomParameters() const
{
    return SimpleRenderable::GetNumCustomParameters() + m_parent->GetNumCustomParameters();
}

std::size_t ChildRenderable::FillPassNodes( PassSubmitEntry* entries, std::size_t count ) const
{
    return m_material ? FillPassEntries( *this, m_material->GetPasses(), entries, count ) : 0;
}

std::uint8_t ChildRenderable::ChooseGroup() const
{
    const std::uint8_t ofParent = m_parent->m_renderQueueGroup;
    const bool parentDecides = ofParent == cNoRenderGroup || ( ofParent != cDefaultRenderGroup &&
                                                                 m_renderQueueGroup == cDefaultRenderGroup );
    return parentDecides ? ofParent : GetRenderQueueGroup();
}

void ChildRenderable::TakeTransformsOfParent()
{
    m_worldTransforms = m_parent->m_worldTransforms;
    m_auxTransforms = m_parent->m_auxTransforms;
}

void ChildRenderable::ShowMaterial( ResourceHandle<Material> source )
{
    m_source = std::move( source );
    m_material = m_source.Get();
    if ( !m_material )
        m_material = ResourceManager::Instance()->Load<Material>( Material::cErrorName );
}

void ChildRenderable::FollowMaterial()
{
    if ( const SharedPtr<Material>& latest = m_source.Get(); latest && latest != m_material )
        m_material = latest;
}

} // namespace Vorl
