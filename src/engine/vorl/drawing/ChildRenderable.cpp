#include <vorl/drawing/ChildRenderable.h>

#include <vorl/material/Material.h>
#include <vorl/resource/ResourceManager.h>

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

SharedPtr<Material> LoadMaterialOrError( IdString name )
{
    const SharedPtr<Material> material = ResourceManager::Instance()->Load<Material>( name );
    return material ? material : ResourceManager::Instance()->Load<Material>( Material::cErrorName );
}

SharedPtr<Material> ReloadMaterialOrError( StringHash name )
{
    const SharedPtr<Resource> found =
        ResourceManager::Instance()->LoadResource( name, GetTypeHash<Material>(), true );
    return found && found->IsLoaded() ? std::static_pointer_cast<Material>( found )
                                      : ResourceManager::Instance()->Load<Material>( Material::cErrorName );
}

} // namespace Vorl
