#include <vorl/scene/SceneSearch.h>

#include <vorl/perf/ProfilerScope.h>
#include <vorl/report/Message.h>
#include <vorl/scene/BoxTree.h>
#include <vorl/scene/CameraComponent.h>
#include <vorl/scene/GraphicsScene.h>
#include <vorl/scene/LightComponent.h>
#include <vorl/world/RunInParallel.h>
#include <vorl/world/TransformComponent.h>
#include <vorl/world/World.h>

namespace Vorl
{

/// How far below a camera's view things still count as seen.
static constexpr float cMarginBelow = 1;

void SceneSearch::UpdateGraphicsFrame( GraphicsLogicState& state )
{
    const ProfilerScope zone( "GraphicsSynchronizeSystem::UpdateGraphicsFrame" );
    FindActiveCameras();
    m_views.clear();
    state.cameras.resize( m_cameras.size() );
    for ( std::size_t i = 0; i < m_cameras.size(); ++i )
        UpdateCamera( m_cameras[i], state.cameras[i] );
    FindLights( state.cameras );
    SearchCameraViews();

    for ( std::size_t i = 0; i < m_cameras.size(); ++i )
    {
        CameraSceneInfo& camera = state.cameras[i];
        camera.shadowCasterBounds =
            camera.receivesShadows ? m_searches[i].GetShadowCasterBounds() : Math::Aabb();
        PlaceShadowViews( camera );
    }
    SearchRest();

    for ( std::size_t i = 0; i < m_views.size(); ++i )
        m_searches[i].AppendNodesTo( state.nodes );
}

void SceneSearch::FindActiveCameras()
{
    m_cameras.clear();
    m_world.Visit<CameraComponent>(
        [this]( Entity ent, CameraComponent& camera )
        {
            if ( camera.desc.active )
                m_cameras.push_back( { ent, &camera } );
            else
                camera.MarkChanged(); // its next picture does not follow its last
        } );
    const auto getKey = []( const ActiveCamera& camera )
    { return std::pair( UtfStringView( camera.component->desc.name ), camera.ent.GetIndex() ); };
    std::sort( m_cameras.begin(), m_cameras.end(),
        [&]( const ActiveCamera& a, const ActiveCamera& b ) { return getKey( a ) < getKey( b ); } );

    std::size_t kept = 0;
    for ( const ActiveCamera& camera : m_cameras )
    {
        CameraComponent& component = *camera.component;
        const bool isTaken = kept > 0 && m_cameras[kept - 1].component->desc.name == component.desc.name;
        if ( isTaken && !component.m_isNameReported )
            Assert( Message( "Two active cameras are named `", component.desc.name.c_str(),
                "`: that of entity ", camera.ent.GetId(), " is left out" ) );
        component.m_isNameReported = isTaken;
        if ( isTaken )
            component.MarkChanged();
        else
            m_cameras[kept++] = camera;
    }
    m_cameras.resize( kept );
}

void SceneSearch::UpdateCamera( const ActiveCamera& active, CameraSceneInfo& info )
{
    CameraComponent& camera = *active.component;
    const auto* const transform = m_world.GetComponent<const TransformComponent>( active.ent );
    if ( info.name != camera.desc.name || info.name.empty() )
    {
        info.name = camera.desc.name;
        info.viewId = info.nameId = IdString( info.name );
    }
    info.entity = active.ent;
    info.cameraBit = camera.cameraBit;
    info.receivesShadows = camera.desc.receiveShadows;
    info.isChanged = std::exchange( camera.m_isChanged, false );
    info.view = camera.GetView( transform ? transform->world : Math::Transform() );
    info.visible.clear();
    info.lights.clear();

    camera.m_frustum = info.view.GetFrustum();
    camera.m_corners = GetCorners( camera.m_frustum );
    camera.m_viewMatrix = info.view.GetViewMatrix();
    camera.m_projectionMatrix = info.view.GetProjectionMatrix();

    ViewQuery query{ camera.m_frustum, info.cameraBit, false };
    query.frustum.planes[PLANE_BOTTOM].d += cMarginBelow;
    m_views.push_back( { &info, query } );
}

void SceneSearch::FindLights( Vector<CameraSceneInfo>& cameras )
{
    const ProfilerScope zone( "FindLights" );
    m_world.Visit<LightComponent, const TransformComponent>(
        [&]( Entity ent, LightComponent& component, const TransformComponent& transform )
        {
            component.entity = ent;
            Light light;
            component.FillLight( transform.world, light );
            const LightDesc& desc = component.desc;
            std::uint32_t reached = 0;
            // One of an unknown type would be filled as a point, but is not seen.
            for ( std::size_t i = 0; i < cameras.size() && desc.isActive && desc.type == light.type; ++i )
            {
                if ( !( desc.cameraVisibilityMask & cameras[i].cameraBit ) ||
                     !CanReach( light, m_cameras[i].component->GetFrustum() ) )
                    continue;
                reached |= cameras[i].cameraBit;
                if ( desc.factor > 0 || light.type == LightType::Directional )
                    cameras[i].lights.push_back( light );
            }
            component.visibleCameras = reached;
        } );
    for ( CameraSceneInfo& camera : cameras )
        camera.SortLights();
}

void SceneSearch::PlaceShadowViews( CameraSceneInfo& camera )
{
    camera.shadowViews.resize( std::ranges::count( camera.lights, true, &Light::isShadowCaster ) );
    auto next = camera.shadowViews.begin();
    for ( const Light& light : camera.lights )
    {
        if ( !light.isShadowCaster )
            continue;
        ShadowCameraSceneInfo& shadow = *next++;
        shadow.Assign( camera, light );
        Optional<CameraView> view;
        if ( light.type == LightType::Spot )
            view = m_scene.GetLightTester().TestSpotLight( camera, light );
        else if ( light.type == LightType::Directional )
            view = m_scene.GetLightTester().TestDirectionalLight( camera, light, m_tree.GetBounds() );
        shadow.isPlaced = view.has_value();
        shadow.view = view.value_or( CameraView() );
        if ( view )
            m_views.push_back( { &shadow, { view->GetFrustum(), camera.cameraBit, true } } );
    }
}

void SceneSearch::SearchCameraViews()
{
    m_searches.resize( std::max( m_searches.size(), m_views.size() ) );
    RunInParallel( m_views.size(),
        [this]( std::size_t index )
        {
            const auto& [camera, query] = m_views[index];
            m_searches[index].FindInTree( m_world, m_scene, m_tree, query, *camera );
        } );
}

void SceneSearch::SearchRest()
{
    m_searches.resize( std::max( m_searches.size(), m_views.size() ) );
    RunInParallel( m_views.size(),
        [this]( std::size_t index )
        {
            const auto& [camera, query] = m_views[index];
            if ( query.isShadowView )
                m_searches[index].FindInTree( m_world, m_scene, m_tree, query, *camera );
            m_searches[index].FindOthers( m_world, m_scene, query, *camera );
        } );
}

} // namespace Vorl
