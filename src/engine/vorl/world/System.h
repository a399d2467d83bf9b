#pragma once

#include <concepts>

#include <vorl/entity/ComponentUser.h>
#include <vorl/event/EventNode.h>
#include <vorl/reflection/SelfAwareType.h>
#include <vorl/world/EntityCommandBuffer.h>
#include <vorl/world/SystemPlace.h>

namespace Vorl
{

class SerializationArchive;
class SystemExecutor;
class SystemScheduler;
class World;

/// A part of a world's logic, called once a frame. It says which components it reads and writes, and runs
/// beside other systems as far as that allows. One that says nothing has all components and runs alone.
///
///     class RegenerationSystem final : public SelfAware<RegenerationSystem, System>
///     {
///         void Init( World& world ) override
///         {
///             SetAccess( world.GetSignature<HealthComponent>(), world.GetSignature<ArmorComponent>() );
///             RunAfter( "DamageSystem" );
///         }
///
///         void Update( float deltaTime ) override
///         {
///             GetWorld().Visit<HealthComponent, const ArmorComponent>( ... );
///         }
///     };
///
/// Entities and components come and go through its command buffer, and events are sent through it: what is
/// recorded there happens when no system runs, and before the next one that runs after this one by name or
/// runs alone. A system that runs alone may also do all that itself. Its event node is on the system bus.
class System
    : public SelfAware<System>
    , public WorldEventNode
    , public ComponentUser
{
public:
    System();
    ~System() override;

    /// The name that others run after.
    const char* GetName() const override { return GetTypeName(); }

    ComponentMask GetReadMask() const override { return m_access.read; }

    ComponentMask GetReadWriteMask() const override { return m_access.readWrite; }

    /// Jobs that the system runs on other threads may record here too.
    EntityCommandBuffer& GetCommandBuffer() { return m_commandBuffer; }

    static void Describe( TypeBuilder<System>& ) {}

    // What a system overrides

    /// When its turn comes in a frame, among the systems of its world.
    virtual SystemPlace GetSystemPlace() const { return SystemPlace::BehindLast; }

    /// Called once when the system joins its world: the place for access, order and subscriptions.
    virtual void Init( World& /*world*/ ) {}

    /// Called once before the world goes.
    virtual void Deinit() {}

    virtual void Update( float /*deltaTime*/ ) {}

    /// The update of a system whose work may go on when it returns.
    virtual void Execute( float deltaTime, SystemExecutor& /*executor*/ ) { Update( deltaTime ); }

    /// What the system keeps beyond components; a world stores it under the system's name. Load is called when
    /// the entities are there and announced. Events that Save sends are saved too. From one version of a game to the
    /// next, saves as bytes stay readable when new values come behind the others.
    virtual void Load( SerializationArchive& /*archive*/ ) {}

    virtual void Save( SerializationArchive& /*archive*/ ) {}

    // For worlds and groups

    void SetWorld( World& world );

    /// Adds the system to a schedule, after the systems given and those named by RunAfter.
    virtual void CollectDependencies( SystemScheduler& scheduler, Vector<System*> after );

    /// Claims the system's components for an update, and gives the calling thread the rights to them.
    void BeginComponentAccess();
    /// Takes all rights from the calling thread. The components stay claimed, for the system's jobs.
    void DropComponentAccess() const;
    /// Gives the components back, from any thread.
    void EndComponentAccess();

    /// Does what has been recorded, while no system runs.
    void FlushCommandBuffer();

    /// Ends the system once, with what is still recorded.
    virtual void Shutdown();

    /// Takes a system in, which joins this one's world now or together with it.
    System& AddSubSystem( UniquePtr<System> system );

    /// The system that this one was added to, or null.
    const System* GetParent() const { return m_parent; }

    int GetSubSystemCount() const { return int( m_subSystems.size() ); }

    System& GetSubSystem( int index ) const { return *m_subSystems[index]; }

protected:
    World& GetWorld() const { return *m_world; }

    /// The components that the system writes, which it may read as well, and those that it only reads.
    /// A change during a frame counts from the next one on, as do those of order and sub-systems.
    void SetAccess( const ComponentMask& readWrite, const ComponentMask& read );

    void RunAfter( UtfStringView systemName );

    /// Gives the calling thread the system's rights, for a job that it does for the system.
    void TakeComponentAccess() const;

    /// True for the first call.
    bool BeginShutdown() { return !std::exchange( m_isShutDown, true ); }

private:
    struct Access
    {
        ComponentMask readWrite = ~ComponentMask();
        ComponentMask read = ~ComponentMask();
    };

    void InvalidateSchedule() const;

    World* m_world = nullptr;
    const System* m_parent = nullptr;
    Vector<UniquePtr<System>> m_subSystems;
    Access m_access;     ///< what the running frame was scheduled with
    Access m_nextAccess; ///< what the next one will be
    Vector<UtfString> m_runAfter;
    EntityCommandBuffer m_commandBuffer;
    bool m_isShutDown = false;
};

/// Files a system that has nothing of its own to describe: it is known as a plain one.
void FilePlainSystem( TypeHash hash );

///     static const bool s_filed = FilePlainSystems<RegenerationSystem, DamageSystem>();
template<std::derived_from<System>... Systems>
bool FilePlainSystems()
{
    ( FilePlainSystem( GetTypeHash<Systems>() ), ... );
    return true;
}

} // namespace Vorl
