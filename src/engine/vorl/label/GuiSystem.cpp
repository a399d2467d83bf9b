#include <vorl/label/GuiSystem.h>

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

static Math::Vector4 Apply( const Math::Matrix4& matrix, const Math::Vector4& point )
{
    const auto& rows = matrix.rows;
    return { Dot( rows[0], point ), Dot( rows[1], point ), Dot( rows[2], point ), Dot( rows[3], point ) };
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
    UniquePtr<Label>& label = m_labels[ent];
    if ( !label || !label->IsMadeFrom( component ) )
        label = MakeUnique<Label>( gui, component );

    if ( component.useDatabaseComponent )
    {
        static const Database s_none;
        const DatabaseComponent* database = world.GetComponent<DatabaseComponent>( ent );
        label->ShowValues( database ? database->GetDatabase() : s_none );
    }

    const auto camera = std::ranges::find( m_cameras, component.cameraGroup, &Camera::group );
    if ( !component.visible || camera == m_cameras.end() )
        return label->Hide();
    const Math::Vector3 position = GetPlace( world, ent ).position;
    const Math::Vector4 inView = Apply( camera->view, { position.x, position.y, position.z, 1 } );
    label->Place( component, Apply( camera->projection, inView ) );
}

GuiRootGroup* GuiSystem::FindScreen( Entity ent ) const
{
    const auto found = m_labels.find( ent );
    return found != m_labels.end() && found->second ? found->second->GetScreen() : nullptr;
}

} // namespace Vorl
