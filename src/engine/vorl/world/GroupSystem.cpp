#include <vorl/world/GroupSystem.h>

#include <vorl/reflection/TypeBuilder.h>
#include <vorl/world/FullComponentAccess.h>
#include <vorl/world/World.h>

namespace Vorl
{

void GroupSystem::Describe( TypeBuilder<GroupSystem>& type )
{
    type.Base<System>();
}

void GroupSystem::CollectDependencies( SystemScheduler& scheduler, Vector<System*> after )
{
    System::CollectDependencies( scheduler, after );
    for ( int i = 0; i < GetSubSystemCount(); ++i )
    {
        GetSubSystem( i ).CollectDependencies( scheduler, after );
        after = { &GetSubSystem( i ) };
    }
}

void GroupSystem::Execute( float, SystemExecutor& ) {}

void GroupSystem::Shutdown()
{
    if ( !BeginShutdown() )
        return;
    {
        const FullComponentAccess access( GetWorld().GetAccessChecker(), *this );
        Deinit();
    }
    for ( int i = 0; i < GetSubSystemCount(); ++i )
        GetSubSystem( i ).Shutdown();
}

} // namespace Vorl
