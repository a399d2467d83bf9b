#include <vorl/scene/ResourceReplacements.h>

#include <vorl/material/Material.h>
#include <vorl/resource/ResourceManager.h>
#include <vorl/scene/GraphicsScene.h>

namespace Vorl
{

ResourceReplacements::ResourceReplacements( GraphicsScene& scene )
    : m_scene( scene )
    , m_types{ GetTypeHash<Material>() }
{
    for ( const RenderableFunctionTable* kind : scene.GetFunctionTables() )
        if ( const TypeHash type = kind->GetResourceType();
             type != TypeHash::None && !std::ranges::count( m_types, type ) )
            m_types.push_back( type );
    for ( const TypeHash type : m_types )
        ResourceManager::Instance()->AddListener( this, type );
}

ResourceReplacements::~ResourceReplacements()
{
    for ( const TypeHash type : m_types )
        ResourceManager::Instance()->RemoveListener( this, type );
    for ( const Replacement& replacement : m_queue ) // the render side may be in its last frame
        if ( replacement.old )
            m_scene.GetCurrentLogicState().Keep( replacement.old );
}

void ResourceReplacements::OnResourceLoaded( const SharedPtr<Resource>& fresh )
{
    if ( fresh->HasBeenMissed() )
        OnResourceReplaced( nullptr, fresh );
}

void ResourceReplacements::OnResourceReplaced(
    const SharedPtr<Resource>& old, const SharedPtr<Resource>& fresh )
{
    const std::lock_guard lock( m_mutex );
    m_queue.push_back( { old, fresh } );
}

void ResourceReplacements::Apply( World& world )
{
    Vector<Replacement> replacements;
    {
        const std::lock_guard lock( m_mutex );
        replacements.swap( m_queue );
    }
    GraphicsLogicState& state = m_scene.GetCurrentLogicState();
    bool hasMaterials = false;
    for ( const auto& [old, fresh] : replacements )
    {
        if ( fresh->GetTypeHash() == GetTypeHash<Material>() )
        {
            hasMaterials = true;
            if ( old )
                state.KeepMaterial( old );
            continue;
        }
        if ( old )
            state.Keep( old );
        for ( RenderableFunctionTable* kind : m_scene.GetFunctionTables() )
            if ( kind->GetResourceType() == fresh->GetTypeHash() )
                kind->OnResourceChanged( world, fresh );
    }
    if ( hasMaterials )
        for ( RenderableFunctionTable* kind : m_scene.GetFunctionTables() )
            kind->RefreshMaterials( world );
}

} // namespace Vorl
