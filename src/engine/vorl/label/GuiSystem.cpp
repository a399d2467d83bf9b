#include <vorl/label/GuiSystem.h>

#include <limits>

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

void GuiSystem::Init( World& world )
{
    SetAccess(
        {}, world.GetSignature<GuiComponent, CameraComponent, DatabaseComponent, TransformComponent>() );
    m_removed.Init<GuiComponent>( world );
    world.AddListener( *this );
}

void GuiSystem::Deinit()
{
    GetWorld().RemoveListener( *this );
    m_labels.clear();
}

// Nearly all labels are out of sight and stay as they are, which is found beside other systems. The rest is done when
// none runs, since what a label calls may be the game's.
void GuiSystem::Update( float )
{
    ForgetRemoved();
    if ( !GuiManager::Instance() )
        return m_labels.clear();
    CollectCameras();
    m_changing.clear();
    GetWorld().Visit<const GuiComponent>(
        [&]( Entity ent, const GuiComponent& component )
        {
            if ( HasToUpdate( ent, component ) )
                m_changing.push_back( ent );
        } );
    GetCommandBuffer().Record(
        [this]( World& world )
        {
            ForgetRemoved();
            for ( const Entity ent : m_changing )
                if ( const auto* const component = world.GetComponent<const GuiComponent>( ent ) )
                    UpdateLabel( *GuiManager::Instance(), ent, *component );
        } );
}

void GuiSystem::ForgetRemoved()
{
    m_removed.Flush<GuiComponent>( [this]( Entity ent, const GuiComponent* ) { m_labels.erase( ent ); } );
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

Math::Vector4 GuiSystem::Project( Entity ent, const GuiComponent& component ) const
{
    const auto camera = std::ranges::find( m_cameras, component.cameraGroup, &Camera::group );
    if ( camera == m_cameras.end() )
        return Math::Vector4( std::numeric_limits<float>::quiet_NaN() );
    const Math::Vector3 position = GetPlace( GetWorld(), ent ).position;
    const Math::Vector4 inView = Transformed( camera->view, { position.x, position.y, position.z, 1 } );
    return Transformed( camera->projection, inView );
}

bool GuiSystem::HasToUpdate( Entity ent, const GuiComponent& component ) const
{
    const auto found = m_labels.find( ent );
    return found == m_labels.end() || !found->second->IsMadeFrom( component ) ||
           !found->second->StaysHidden( component, GetValues( GetWorld(), ent ), Project( ent, component ) );
}

void GuiSystem::UpdateLabel( GuiManager& gui, Entity ent, const GuiComponent& component )
{
    const Database& values = GetValues( GetWorld(), ent );
    UniquePtr<Label>& label = m_labels[ent];
    if ( label && label->IsMadeFrom( component ) )
        label->ShowValues( values );
    else
        label = MakeUnique<Label>( gui, component, values );
    label->Place( component, Project( ent, component ) );
}

GuiRootGroup* GuiSystem::FindScreen( Entity ent ) const
{
    const auto found = m_labels.find( ent );
    return found != m_labels.end() && found->second ? found->second->GetScreen() : nullptr;
}

} // namespace Vorl
