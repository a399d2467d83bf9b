#pragma once

#include <functional>
#include <utility>

#include <vorl/entity/Entity.h>
#include <vorl/scene/RenderableCustomParameters.h>
#include <vorl/scene/RenderableType.h>

namespace Vorl
{

class GraphicsScene;
class SynchronizableRenderable;

/// The base of the components that show something. In a world with a GraphicsSynchronizeSystem each gets a
/// renderable when it is added. That goes along when the component is moved; a copy starts without one.
///
///     component.SetCastShadows( false );
///     component.SetCustomParameter( "cGlowFactor", std::array{ 0.5f } );
///     component.RequestTeleport(); // after a jump, which is not to be seen as a flight
class RenderableComponent
{
public:
    explicit RenderableComponent( RenderableType type )
        : m_type( type )
    {
    }

    RenderableComponent( const RenderableComponent& ) = default;
    RenderableComponent( RenderableComponent&& ) = default;
    RenderableComponent& operator=( const RenderableComponent& ) = default;
    RenderableComponent& operator=( RenderableComponent&& ) = default;
    virtual ~RenderableComponent() = default;

    /// Hands what has changed to the renderable. Its kind calls it before it extracts, on a worker.
    virtual void Synchronize() {}

    virtual void SetRenderGroup( std::uint8_t group );

    std::uint8_t GetRenderGroup() const { return m_renderGroup; }

    RenderableType GetType() const { return m_type; }

    /// Both are null while it is not attached.
    SynchronizableRenderable* GetRenderable() const { return m_link.renderable; }

    GraphicsScene* GetScene() const { return m_link.scene; }

    Entity GetEntity() const { return m_link.entity; }

    /// Cameras see it if they share a bit with the mask.
    std::uint32_t GetVisibilityMask() const { return m_visibilityMask; }

    void SetVisibilityMask( std::uint32_t mask );

    /// RenderableFlags.
    std::uint32_t GetFlags() const { return m_flags; }

    void SetFlags( std::uint32_t flags, bool isOn ) { m_flags = isOn ? m_flags | flags : m_flags & ~flags; }

    void SetVisible( bool isVisible ) { SetFlags( RF_VISIBLE, isVisible ); }

    void SetCastShadows( bool castsShadows ) { SetFlags( RF_CAST_SHADOWS, castsShadows ); }

    /// The bits that UserRenderableFlagIds has names for.
    std::uint32_t GetUserFlags() const { return m_userFlags; }

    void SetUserFlags( std::uint32_t flags ) { m_userFlags = flags; }

    RenderableCustomParameters& GetCustomParameters() { return m_customParameters; }

    const RenderableCustomParameters& GetCustomParameters() const { return m_customParameters; }

    void SetCustomParameter( IdString name, std::span<const float> values )
    {
        m_customParameters.Set( { name }, values );
    }

    /// For one part of a mesh.
    void SetCustomParameterAt( std::int8_t slot, IdString name, std::span<const float> values )
    {
        m_customParameters.Set( { name, slot }, values );
    }

    void RequestTeleport() { m_teleportOnNextSynchronize = 1; }

    bool IsTeleportRequested() const { return m_teleportOnNextSynchronize; }

    bool ConsumeTeleportRequest()
    {
        return IsTeleportRequested() && std::exchange( m_teleportOnNextSynchronize, 0 );
    }

    /// Whether the renderable has yet to hear of a change. So it is after attaching, and after an assignment.
    bool IsDirty() const { return m_link.isDirty; }

    void SetDirty( bool isDirty = true ) { m_link.isDirty = isDirty; }

    static void Describe( TypeBuilder<RenderableComponent>& type );

protected:
    // For the descriptions of derived types.
    std::uint32_t m_visibilityMask = ~0u;
    std::uint32_t m_flags = RF_VISIBLE | RF_CAST_SHADOWS;

private:
    friend class RenderableAttachments;

    /// A component that is assigned to keeps its renderable, unless one is moved in.
    struct Link
    {
        Link() = default;

        Link( const Link& ) {}

        Link( Link&& other ) noexcept { *this = std::move( other ); }

        Link& operator=( const Link& other );
        Link& operator=( Link&& other ) noexcept;

        SynchronizableRenderable* renderable = nullptr;
        GraphicsScene* scene = nullptr;
        Entity entity;
        bool isDirty = true;
    };

    Link m_link;
    std::uint32_t m_userFlags = 0;
    RenderableType m_type;
    std::uint8_t m_renderGroup = cDefaultRenderGroup;
    std::uint8_t m_teleportOnNextSynchronize = 0;
    RenderableCustomParameters m_customParameters;
};

/// Holds a function for those who extract on their own.
struct RenderableProxyExtractCallbackHolder
{
    std::function<void()> callback;

    static void Describe( TypeBuilder<RenderableProxyExtractCallbackHolder>& type );
};

} // namespace Vorl
