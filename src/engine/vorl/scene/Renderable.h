#pragma once

#include <vorl/entity/Entity.h>
#include <vorl/memory/SharedPtr.h>
#include <vorl/scene/ConstantData.h>
#include <vorl/scene/RenderableType.h>
#include <vorl/scene/SharedValue.h>

namespace Ogre
{
class AccelerationStructure;
class RenderOperation;
} // namespace Ogre

namespace Vorl
{

class Material;
struct PassSubmitEntry;

/// The plain data of something that is drawn.
struct FlatRenderable
{
    FlatRenderable();

    void SetMaterial( SharedPtr<Material> material ) { m_material = std::move( material ); }

    /// Its own group, unless that leaves the choice to the material.
    std::uint8_t GetRenderQueueGroup() const;

    RenderableType GetRenderableType() const { return m_renderableType; }

    SharedPtr<Material> m_material;
    SharedValue<std::uint8_t> m_renderQueueGroup = cDefaultRenderGroup;
    RenderableType m_renderableType = RT_MESH;
    bool m_hasMultipleTransforms = false;
    SharedValue<std::uint32_t> m_visibilityMask = ~0u; ///< a camera sees it if they share a bit
    Entity m_entityId;
    RenderableCustomParameters m_customParameters;

    // Preparation points these into the memory of the frame; before that they are the identity.
    const Math::Matrix4* m_worldTransforms;
    const Math::Matrix4* m_auxTransforms;
    std::uint64_t m_numWorldTransforms = 0;
};

/// Something that is drawn, as those see it who draw it. The functions that only read are called by several
/// threads at once.
class Renderable : public FlatRenderable
{
public:
    Renderable() = default;
    Renderable( const Renderable& ) = default;
    Renderable& operator=( const Renderable& ) = default;
    virtual ~Renderable() = default;

    /// Gives up what it draws with.
    virtual void Release() {}

    /// The floats of a parameter; none when it has no such one.
    virtual std::span<const float> GetCustomParameter( IdString name ) const
    {
        return m_customParameters.Find( name );
    }

    virtual int GetNumCustomParameters() const { return int( m_customParameters.GetCount() ); }

    virtual void GetRenderOperation( Ogre::RenderOperation& /*operation*/ ) const {}

    virtual Ogre::AccelerationStructure* GetAccelerationStructure() const { return nullptr; }

    /// Those of its material.
    virtual std::uint16_t GetNumPasses() const;

    /// Writes an entry for each pass, and answers how many.
    virtual std::size_t FillPassNodes( PassSubmitEntry* /*entries*/, std::size_t /*capacity*/ ) const
    {
        return 0;
    }

    /// Appends itself, and answers how long the list is then.
    std::size_t CollectRenderables( Vector<Renderable*>& renderables );

    std::span<const Math::Matrix4> GetWorldTransforms() const { return { m_worldTransforms, 1 }; }

    /// Copy its matrix, or the first three rows of it, and answer how many bytes that were.
    std::size_t WriteWorldTransforms4x4( void* destination ) const;
    std::size_t WriteWorldTransforms3x4( void* destination ) const;
};

/// The renderable of a component. The logic side makes it, and destroys it when the render side has let go:
///
///     scene.RemoveRenderable( renderable );
///     renderable.ScheduleRelease(); // last: it may be gone at once
class SynchronizableRenderable : public Renderable
{
public:
    /// The countdown of one that has to stay.
    static constexpr std::uint8_t cNotReleased = 255;

    /// From the constants of the frame that it has been prepared for.
    std::span<const float> GetCustomParameter( IdString name ) const override;

    int GetNumCustomParameters() const override;

    virtual void ScheduleRelease() { m_releaseCountdown = 0; }

    /// How many synchronisations it outlives.
    SharedValue<std::uint8_t> m_releaseCountdown = cNotReleased;
    ConstantList m_constants;

private:
    friend class GraphicsScene;

    std::uint32_t m_indexInGroup = ~0u;
};

} // namespace Vorl
