#include <vorl/drawing/FlatRenderableViewer.h>

#include <vorl/report/Report.h>
#include <vorl/scene/Renderable.h>

namespace Vorl
{

namespace
{

constexpr NullRenderableViewer cNullViewer{};
constinit const FlatRenderableViewer* g_viewers[RT_COUNT]{};

const Renderable& Of( const void* flat )
{
    return *static_cast<const Renderable*>( flat );
}

} // namespace

const FlatRenderableViewer& GetViewer( RenderableType type )
{
    return g_viewers[type] ? *g_viewers[type] : cNullViewer;
}

bool FileRenderableViewer( RenderableType type, const FlatRenderableViewer& viewer )
{
    VORL_ASSERT( !g_viewers[type] );
    if ( !g_viewers[type] )
        g_viewers[type] = &viewer;
    return true;
}

std::span<const Math::Matrix4> OldRenderableViewer::GetWorldTransforms(
    const void* flat, ConcurrentPageAllocator& ) const
{
    return Of( flat ).GetWorldTransforms();
}

std::size_t OldRenderableViewer::WriteWorldTransforms4x4( const void* flat, void* destination ) const
{
    return Of( flat ).WriteWorldTransforms4x4( destination );
}

std::size_t OldRenderableViewer::WriteWorldTransforms3x4( const void* flat, void* destination ) const
{
    return Of( flat ).WriteWorldTransforms3x4( destination );
}

std::size_t OldRenderableViewer::GetNumWorldTransforms( const void* flat ) const
{
    return Of( flat ).GetWorldTransforms().size();
}

bool OldRenderableViewer::HasMultipleTransforms( const void* flat ) const
{
    return Of( flat ).m_hasMultipleTransforms;
}

std::span<const float> OldRenderableViewer::GetCustomParameter( const void* flat, IdString name ) const
{
    return Of( flat ).GetCustomParameter( name );
}

int OldRenderableViewer::GetNumCustomParameters( const void* flat ) const
{
    return Of( flat ).GetNumCustomParameters();
}

void OldRenderableViewer::GetRenderOperation( const void* flat, Ogre::RenderOperation& operation ) const
{
    Of( flat ).GetRenderOperation( operation );
}

Ogre::AccelerationStructure* OldRenderableViewer::GetAccelerationStructure( const void* flat ) const
{
    return Of( flat ).GetAccelerationStructure();
}

} // namespace Vorl
