#pragma once

#include <vorl/scene/ViewSearch.h>

namespace Vorl
{

class CameraComponent;

/// Finds, once a frame, what the active cameras of a world see: lights, their shadow views and all that is in them.
class SceneSearch
{
public:
    SceneSearch( World& world, const GraphicsScene& scene, const BoxTree& tree )
        : m_world( world )
        , m_scene( scene )
        , m_tree( tree )
    {
    }

    /// Gives a state its cameras, and a node for each time that a renderable has been found.
    void UpdateGraphicsFrame( GraphicsLogicState& state );

private:
    struct ActiveCamera
    {
        Entity ent;
        CameraComponent* component;
    };

    struct View
    {
        GraphicsCamera* camera;
        ViewQuery query;
    };

    /// One for each name, in their order.
    void FindActiveCameras();
    void UpdateCamera( const ActiveCamera& active, CameraSceneInfo& info );
    void FindLights( Vector<CameraSceneInfo>& cameras );
    void PlaceShadowViews( CameraSceneInfo& camera );
    /// Searches the tree for the views of the cameras, and then all else.
    void SearchCameraViews();
    void SearchRest();

    World& m_world;
    const GraphicsScene& m_scene;
    const BoxTree& m_tree;
    Vector<ActiveCamera> m_cameras;
    Vector<View> m_views;               ///< those of the cameras, then those of the shadows
    std::vector<ViewSearch> m_searches; ///< one for each view, at least
};

} // namespace Vorl
