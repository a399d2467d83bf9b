#include <vorl/drawing/FramePlan.h>

#include <vorl/material/Texture.h>

namespace Vorl
{

namespace
{

CameraValues Describe( const GraphicsCamera& camera, const Ogre::DrawTarget& target )
{
    const CameraView& view = camera.view;
    Math::Matrix4 projection = view.GetProjectionMatrix();
    projection.rows[2] = ( projection.rows[2] + projection.rows[3] ) / 2; // the card has depths from 0 to 1
    return { .name = camera.nameId.GetStringHash(),
        .view = view.GetViewMatrix(),
        .projection = projection,
        .position = view.position,
        .fieldOfView = view.fovY,
        .aspectRatio = view.aspectRatio,
        .nearClip = view.nearClip,
        .farClip = view.farClip,
        .isPerspective = !view.isOrthographic,
        .viewportWidth = float( target.getWidth() ),
        .viewportHeight = float( target.getHeight() ) };
}

const ViewSetup* FindSetup( const DrawingSetup& setup, const GraphicsCamera& camera )
{
    const auto found = setup.views.find( camera.viewId );
    return found != setup.views.end() ? &found->second : nullptr;
}

/// One that is not placed keeps its surface, so that those of the other lights do not move.
void AddShadows(
    std::vector<PlannedView>& views, const CameraSceneInfo& camera, const DrawingSetup& drawingSetup )
{
    const std::size_t first = views.size();
    for ( const ShadowCameraSceneInfo& shadow : camera.shadowViews )
    {
        const ViewSetup* const setup = FindSetup( drawingSetup, shadow );
        if ( !setup )
            continue;
        const std::size_t surface =
            std::ranges::count( std::span( views ).subspan( first ), setup, &PlannedView::setup );
        const auto surfaces = setup->target->getSurfaces();
        if ( surface < surfaces.size() && surfaces[surface] )
            views.push_back( { .camera = &shadow,
                .setup = setup,
                .values = Describe( shadow, *setup->target ),
                .lights = { &shadow.light, 1 },
                .surface = int( surface ),
                .isPlaced = shadow.isPlaced,
                .texture = std::shared_ptr<Ogre::Texture>(
                    std::shared_ptr<void>(), &surfaces[surface]->getTexture() ) } );
    }
}

} // namespace

void FramePlan::Make( RenderFrame& frame, const DrawingSetup& drawingSetup )
{
    setup = &drawingSetup;
    memory = &frame.GetMemory();
    values = { .time = std::chrono::duration<float>( frame.times.graphics ).count(),
        .frameTime = frame.seconds,
        .frameIndex = std::int32_t( frame.number ),
        .fogColour = frame.fog.color,
        .fogDensity = frame.fog.density,
        .fogStart = frame.fog.start,
        .fogEnd = frame.fog.end };
    sharedTextures.clear();
    for ( const auto& [name, texture] : frame.textures )
        sharedTextures[IdString::Unregistered( name )] = texture->GetOgreTexture();

    views.clear();
    for ( const CameraSceneInfo& camera : frame.cameras )
    {
        const std::size_t first = views.size();
        AddShadows( views, camera, drawingSetup );
        if ( const ViewSetup* const view = FindSetup( drawingSetup, camera ) )
            views.push_back( { .camera = &camera,
                .setup = view,
                .values = Describe( camera, *view->target ),
                .lights = { camera.lights.data(), camera.lights.size() },
                .shadowCount = views.size() - first } );
    }
}

} // namespace Vorl
