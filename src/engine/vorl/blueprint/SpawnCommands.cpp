#include <vorl/blueprint/SpawnCommands.h>

#include <vorl/world/World.h>

namespace Vorl
{

namespace
{

struct SpawnCommand
{
    SpawnSource source;
    Math::Transform transform;
    Entity parent;
    IdString attachment;
    ComponentMask mask;

    void operator()( World& world )
    {
        if ( !parent.IsValid() || world.IsAlive( parent ) )
            std::visit( [&]( auto& held ) { Spawn( world, held ); }, source );
    }

    void Spawn( World& world, const EntityTemplate& held )
    {
        if ( parent.IsValid() )
            SpawnChildFromTemplate( world, held, parent, attachment, transform, mask );
        else
            SpawnFromTemplate( world, held, transform, mask );
    }

    void Spawn( World& world, const EntityTemplate* held ) { Spawn( world, *held ); }

    void Spawn( World& world, ResourceHandle<EntityBlueprint>& held )
    {
        if ( parent.IsValid() )
            SpawnChild( world, held.Get(), parent, attachment, transform, mask );
        else
            SpawnFromBlueprint( world, held.Get(), transform, mask );
    }
};

} // namespace

void SpawnEntity( EntityCommandBuffer& commands, SpawnSource source, const Math::Transform& transform,
    Entity parent, IdString attachment, const ComponentMask& mask )
{
    commands.Record( SpawnCommand{ std::move( source ), transform, parent, attachment, mask } );
}

void ApplyTemplate( EntityCommandBuffer& commands, Entity ent, EntityTemplate source,
    const ComponentMask& mask, bool withChildren )
{
    commands.Record(
        [=, source = std::move( source )]( World& world )
        {
            if ( world.IsAlive( ent ) )
                InstantiateTemplate( world, ent, source, mask, withChildren );
        } );
}

void ApplyBlueprint( EntityCommandBuffer& commands, Entity ent, SharedPtr<EntityBlueprint> blueprint,
    const ComponentMask& mask, bool withChildren )
{
    commands.Record(
        [=, blueprint = std::move( blueprint )]( World& world )
        {
            if ( world.IsAlive( ent ) )
                InstantiateBlueprint( world, ent, blueprint, mask, withChildren );
        } );
}

} // namespace Vorl
