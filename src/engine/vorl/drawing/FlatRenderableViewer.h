#pragma once

#include <vorl/drawing/ViewQueue.h>
#include <vorl/scene/CameraSceneInfo.h>
#include <vorl/scene/ConcurrentPageAllocator.h>

namespace Ogre
{
class AccelerationStructure;
}

namespace Vorl
{

/// How drawing reads the renderables of one kind. It has no state, and serves many threads at once. Each kind files
/// its own:
///
///     struct SparkViewer final : OldRenderableViewer
///     {
///         void ViewCollect( ViewQueue& queue, std::span<const VisibleRecord> records ) const override
///         {
///             for ( const VisibleRecord& record : records )
///                 for ( const Renderable& part : GetParts( *record.renderable ) )
///                     queue.Add( part, part.GetRenderQueueGroup(), *record.node, GetCentre( record ) );
///         }
///     };
///     static const bool s_filed = FileRenderableViewer<RT_PARTICLE, SparkViewer>();
///
/// `flat` is the `flatRenderable` of an entry. The base answers everything with nothing.
class FlatRenderableViewer
{
public:
    static constexpr std::size_t cSize3x4 = 3 * sizeof( Math::Vector4 );

    /// Adds the entries of what a view sees of the kind.
    virtual void ViewCollect( ViewQueue&, std::span<const VisibleRecord> ) const {}

    /// It is about to be drawn: a hint for the processor's cache.
    virtual void Prefetch( const void* /*flat*/ ) const {}

    /// Where they have to be gathered, that is done in the memory.
    virtual std::span<const Math::Matrix4> GetWorldTransforms(
        const void* /*flat*/, ConcurrentPageAllocator& ) const
    {
        return {};
    }

    // Both answer how many bytes they have written.
    virtual std::size_t WriteWorldTransforms4x4( const void* /*flat*/, void* /*destination*/ ) const
    {
        return 0;
    }

    virtual std::size_t WriteWorldTransforms3x4( const void* /*flat*/, void* /*destination*/ ) const
    {
        return 0;
    }

    virtual std::size_t GetNumWorldTransforms( const void* /*flat*/ ) const { return 0; }

    virtual bool HasMultipleTransforms( const void* /*flat*/ ) const { return false; }

    /// Empty when it has none of that name.
    virtual std::span<const float> GetCustomParameter( const void* /*flat*/, IdString /*name*/ ) const
    {
        return {};
    }

    virtual int GetNumCustomParameters( const void* /*flat*/ ) const { return 0; }

    virtual void GetRenderOperation( const void* /*flat*/, Ogre::RenderOperation& ) const {}

    /// Null for what rays cannot hit. For one thread at a time, as it may be made now.
    virtual Ogre::AccelerationStructure* GetAccelerationStructure( const void* /*flat*/ ) const
    {
        return nullptr;
    }

protected:
    ~FlatRenderableViewer() = default;
};

/// That of a kind for which nobody has filed one.
class NullRenderableViewer final : public FlatRenderableViewer
{
};

/// The base for kinds whose entries point to a `Renderable`, which answers for itself.
class OldRenderableViewer : public FlatRenderableViewer
{
public:
    std::span<const Math::Matrix4> GetWorldTransforms(
        const void* flat, ConcurrentPageAllocator& ) const override;
    std::size_t WriteWorldTransforms4x4( const void* flat, void* destination ) const override;
    std::size_t WriteWorldTransforms3x4( const void* flat, void* destination ) const override;
    std::size_t GetNumWorldTransforms( const void* flat ) const override;
    bool HasMultipleTransforms( const void* flat ) const override;
    std::span<const float> GetCustomParameter( const void* flat, IdString name ) const override;
    int GetNumCustomParameters( const void* flat ) const override;
    void GetRenderOperation( const void* flat, Ogre::RenderOperation& operation ) const override;
    Ogre::AccelerationStructure* GetAccelerationStructure( const void* flat ) const override;
};

const FlatRenderableViewer& GetViewer( RenderableType type );

/// For static objects. A second one for a kind is reported and left out.
bool FileRenderableViewer( RenderableType type, const FlatRenderableViewer& viewer );

template<RenderableType cType, class Viewer>
bool FileRenderableViewer()
{
    static constexpr Viewer cViewer{};
    return FileRenderableViewer( cType, cViewer );
}

} // namespace Vorl
