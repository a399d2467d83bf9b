#include <samples/healing/HealingSystem.h>

#include <samples/healing/HealthComponent.h>
#include <vorl/world/World.h>

using namespace Vorl;

void HealingSystem::Init( World& world )
{
    SetAccess( world.GetSignature<HealthComponent>(), {} );
}

void HealingSystem::Update( float seconds )
{
    GetWorld().Visit<HealthComponent>( [seconds]( Entity, HealthComponent& health )
        { health.points += health.remedy.Get() ? health.remedy.Get()->strength * seconds : 0; } );
}

static const bool s_filed = FilePlainSystems<HealingSystem>();
