#include <vorl/world/EntityCommandBuffer.h>

#include <vorl/world/World.h>

namespace Vorl
{

void EntityCommandBuffer::RemoveComponent( Entity ent, int componentId )
{
    RemoveComponents( ent, ComponentMask().Set( componentId ) );
}

void EntityCommandBuffer::RemoveComponents( Entity ent, const ComponentMask& components )
{
    Record( [=]( World& world ) { world.RemoveComponents( ent, components ); } );
}

void EntityCommandBuffer::DestroyEntity( Entity ent )
{
    Record( [=]( World& world ) { world.RemoveEntity( ent ); } );
}

void EntityCommandBuffer::AttachToParent( Entity ent, Entity parent, IdString attachment )
{
    Record(
        [=]( World& world )
        {
            if ( world.IsAlive( parent ) )
                world.AttachToParent( ent, parent, attachment );
            else
                world.RemoveEntity( ent );
        } );
}

} // namespace Vorl
