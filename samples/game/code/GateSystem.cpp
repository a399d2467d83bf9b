#include <samples/game/code/GateSystem.h>

#include <vorl/component/TriggerEvents.h>
#include <vorl/movement/BezierMovementComponent.h>
#include <vorl/world/FileComponents.h>
#include <vorl/world/World.h>

using namespace Vorl;

namespace Yard
{

void GateSystem::Init( World& )
{
    SetAccess( {}, {} ); // it only hears events, and handlers run alone
    Subscribe<EnteredTriggerEvent>(
        [this]( const EnteredTriggerEvent& event )
        {
            if ( event.tag == IdString( "open" ) )
                Open( event.entity );
        } );
}

void GateSystem::Open( Entity gate )
{
    Vector<Entity> doors;
    GetWorld().GetChildEntities( gate, doors );
    for ( const Entity door : doors )
        if ( auto* const path = GetWorld().GetComponent<BezierMovementComponent>( door ) )
            path->moving = true;
}

static const bool s_filed = FilePlainSystems<GateSystem>();

} // namespace Yard
