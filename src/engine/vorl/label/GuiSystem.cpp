#include <vorl/label/GuiSystem.h>

#include <contrib/ogre/material/MatrixMath.h>
#include <vorl/component/DatabaseComponent.h>
#include <vorl/gui/GuiManager.h>
#include <vorl/scene/CameraComponent.h>
#include <vorl/world/TransformComponent.h>

namespace Vorl
{

static const bool s_filed = FilePlainSystems<GuiSystem>();

static Math::Transform GetPlace( const World& world, Entity ent )
{
    const TransformComponent* transform = world.GetComponent<TransformComponent>( ent );
    return transform ? transform->world : Math::Transform();
}

static const Database& GetValues( const World& world, Entity ent )
{
    static const Database s_none;
    const DatabaseComponent* database = world.GetComponent<DatabaseComponent>( ent );
    return database ? database->GetDatabase() : s_none;
}

// It names no access, and so runs alone: other systems may use the interface too.
void GuiSystem::Init( World& world )
{
    m_removed.Init<GuiComponent>( world );
    world.AddListener( *this );
}

void GuiSystem::Deinit()
{
    GetWorld().RemoveListener( *this );
    m_labels.clear();
}

void GuiSystem::Update( float )
{
    m_removed.Flush<GuiComponent>( [this]( Entity ent, const GuiComponent* ) { m_labels.erase( ent ); } );
    GuiManager* gui = GuiManager::Instance();
    if ( !gui )
        return m_labels.clear();
    CollectCameras();
    GetWorld().Visit<const GuiComponent>(
        [&]( Entity ent, const GuiComponent& component ) { UpdateLabel( *gui, ent, component ); } );
}

void GuiSystem::CollectCameras()
{
    const World& world = GetWorld();
    m_cameras.clear();
    world.Visit<CameraComponent>(
        [&]( Entity ent, const CameraComponent& camera )
        {
            if ( !camera.desc.active )
                return;
            const CameraView view = camera.GetView( GetPlace( world, ent ) );
            m_cameras.push_back( { camera.desc.group, view.GetViewMatrix(), view.GetProjectionMatrix() } );
        } );
}

void GuiSystem::UpdateLabel( GuiManager& gui, Entity ent, const GuiComponent& component )
{
    const World& world = GetWorld();
    const Database& values = GetValues( world, ent );
    UniquePtr<Label>& label = m_labels[ent];
    if ( label && label->IsMadeFrom( component ) )
        label->ShowValues( values );
    else
        label = MakeUnique<Label>( gui, component, values );

    const auto camera = std::ranges::find( m_cameras, component.cameraGroup, &Camera::group );
    if ( camera == m_cameras.end() )
        return label->Hide();
    const Math::Vector3 position = GetPlace( world, ent ).position;
    const Math::Vector4 inView = Transformed( camera->view, { position.x, position.y, position.z, 1 } );
    label->Place( component, Transformed( camera->projection, inView ) );
}

GuiRootGroup* GuiSystem::FindScreen( Entity ent ) const
{
    const auto found = m_labels.find( ent );
    return found != m_labels.end() && found->second ? found->second->GetScreen() : nullptr;
}

} // namespace Vorl
