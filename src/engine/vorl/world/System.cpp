#include <vorl/world/System.h>

#include <vorl/reflection/TypeBuilder.h>
#include <vorl/report/Message.h>
#include <vorl/world/FullComponentAccess.h>
#include <vorl/world/SystemScheduler.h>
#include <vorl/world/World.h>

namespace Vorl
{

System::System() = default;
System::~System() = default;

void System::SetAccess( const ComponentMask& readWrite, const ComponentMask& read )
{
    if ( readWrite == m_nextAccess.readWrite && read == m_nextAccess.read )
        return;
    m_nextAccess = { readWrite, read };
    if ( !m_world || !m_world->IsUpdating() )
        m_access = m_nextAccess;
    InvalidateSchedule();
}

void System::RunAfter( UtfStringView systemName )
{
    m_runAfter.emplace_back( systemName );
    InvalidateSchedule();
}

void System::InvalidateSchedule() const
{
    if ( m_world )
        m_world->InvalidateSchedule();
}

void System::SetWorld( World& world )
{
    VORL_ASSERT( m_world == nullptr );
    if ( m_world )
        return;
    m_world = &world;
    Connect( world.GetEventBus() );
    for ( int i = 0, count = GetSubSystemCount(); i < count; ++i ) // those that they add join at once
        GetSubSystem( i ).SetWorld( world );
    Init( world );
}

System& System::AddSubSystem( UniquePtr<System> system )
{
    system->m_parent = this;
    if ( m_world )
        system->SetWorld( *m_world );
    InvalidateSchedule();
    return *m_subSystems.emplace_back( std::move( system ) );
}

void System::CollectDependencies( SystemScheduler& scheduler, Vector<System*> after )
{
    m_access = m_nextAccess;
    for ( const UtfString& name : m_runAfter )
    {
        System* const system = m_world->FindSystem( name );
        if ( !system )
            LogWithLocation( Message( "`", name.View(), "` is no system that another could run after" ) );
        VORL_ASSERT( system );
        after.push_back( system );
    }
    scheduler.AddSystem( *this, after );
}

void System::BeginComponentAccess()
{
    m_world->GetAccessChecker().BeginSystemAccess( *this );
}

void System::DropComponentAccess() const
{
    ComponentAccessChecker::SetThreadRights( {} );
}

void System::EndComponentAccess()
{
    m_world->GetAccessChecker().UnlockGlobalReadWriteMask( GetReadWriteMask() );
    m_world->GetAccessChecker().UnlockGlobalReadMask( GetReadMask() );
}

void System::TakeComponentAccess() const
{
    ComponentAccessChecker::SetThreadRights( { GetReadWriteMask(), GetReadMask(), this } );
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

void FilePlainSystem( TypeHash hash )
{
    GetTypeRegistrar().registerType( hash, &RegisterType<System> );
}

} // namespace Vorl
