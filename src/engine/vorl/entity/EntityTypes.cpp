#include <vorl/entity/Ecs.h>
#include <vorl/entity/EcsContext.h>
#include <vorl/entity/LinearEcs.h>
#include <vorl/reflection/ContainerTypes.h>
#include <vorl/serialization/SerializationArchive.h>

namespace Vorl
{

static bool SerializeStore( SerializationArchive& archive, EcsBase& store )
{
    if ( !archive.IsLoading() )
        store.Save( archive );
    else if ( !store.LoadAsValue( archive ) )
        archive.Fail( "not all components could be read" );
    return true;
}

void Ecs::Describe( TypeBuilder<Ecs>& type )
{
    type.Serializer<&SerializeStore>();
}

void LinearEcs::Describe( TypeBuilder<LinearEcs>& type )
{
    type.Serializer<&SerializeStore>();
}

void EcsContext::Describe( TypeBuilder<EcsContext>& type )
{
    type.Field( "variable_set", &EcsContext::m_variableSet );
}

void Entity::Describe( TypeBuilder<Entity>& type )
{
    type.Field( "id", &Entity::m_id );
}

void EntityManager::Describe( TypeBuilder<EntityManager>& type )
{
    type.Field( "free_indices", &EntityManager::m_freeIndices );
    type.Field( "generations", &EntityManager::m_generations );
}

static const bool s_filed = FileTypes<Entity, EntityManager, EcsContext, Ecs, LinearEcs>();

} // namespace Vorl
