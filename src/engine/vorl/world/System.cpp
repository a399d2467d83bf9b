#include <vorl/world/System.h>

#include <vorl/serialization/SerializationArchive.h>
#include <vorl/world/FullComponentAccess.h>
#include <vorl/world/SystemScheduler.h>
#include <vorl/world/World.h>

namespace Vorl
{

System::System() = default;
System::~System() = default;

void System::Load( SerializationArchive& archive )
{
    archive.SerializeValue<System>( *this );
}

void System::Save( SerializationArchive& archive )
{
    archive.SerializeValue<System>( *this );
}

void System::SetWorld( World& world )
{
    VORL_ASSERT( m_world == nullptr );
    if ( m_world )
        return;
    m_world = &world;
    Connect( world.GetEventBus() );
    for ( const UniquePtr<System>& system : m_subSystems )
        system->SetWorld( world );
    Init( world );
}

System& System::AddSubSystem( UniquePtr<System> system )
{
    system->m_parent = this;
    if ( m_world )
        system->SetWorld( *m_world );
    return *m_subSystems.emplace_back( std::move( system ) );
}

void System::CollectDependencies( SystemScheduler& scheduler, Vector<System*> after )
{
    for ( const UtfString& name : m_runAfter )
    {
        System* const system = m_world->FindSystem( name );
        VORL_ASSERT( system );
        after.push_back( system );
    }
    scheduler.AddSystem( *this, after );
}

void System::BeginComponentAccess()
{
    m_world->GetAccessChecker().BeginSystemAccess( *this );
}

void System::EndComponentAccess()
{
    m_world->GetAccessChecker().EndSystemAccess( *this );
}

void System::TakeComponentAccess() const
{
    m_world->GetAccessChecker().SetThreadLocalAccess( m_readWriteMask );
    m_world->GetAccessChecker().SetThreadLocalReadAccess( m_readMask );
}

void System::FlushCommandBuffer()
{
    if ( m_commandBuffer.IsEmpty() )
        return;
    const FullComponentAccess access( m_world->GetAccessChecker(), *this );
    m_commandBuffer.Flush( *m_world );
}

void System::Shutdown()
{
    if ( !BeginShutdown() )
        return;
    const FullComponentAccess access( m_world->GetAccessChecker(), *this );
    Deinit();
    m_commandBuffer.Flush( *m_world );
}

} // namespace Vorl
