#include <vorl/drawing/RenderableFunctionality.h>

#include <vorl/drawing/raytracing/FrameTlasBuildContext.h>
#include <vorl/report/Message.h>
#include <vorl/report/Report.h>

namespace Vorl
{

static UniquePtr<RenderableFunctionality> MakeDefault( Ogre::RenderBackend&, GraphicsScene& )
{
    return MakeUnique<RenderableFunctionality>();
}

static UniquePtr<RenderableFunctionality> MakeRaytracing( Ogre::RenderBackend& backend, GraphicsScene& scene )
{
    return MakeUnique<FrameTlasBuildContext>( backend, scene );
}

FunctionalityFactory FindFunctionality( UtfStringView name, const Ogre::RenderBackend& backend )
{
    if ( name == "default" )
        return &MakeDefault;
    if ( name != "raytracing" )
        Assert( Message( "There is no renderable functionality `", name, "`" ) );
    else if ( !backend.getAccelerationStructureManager().isRayTracingSupported() )
        Assert( "The graphics card cannot trace rays" );
    else
        return &MakeRaytracing;
    return nullptr;
}

} // namespace Vorl
