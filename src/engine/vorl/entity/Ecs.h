#pragma once

#include <vorl/base/UnorderedMap.h>
#include <vorl/entity/DefaultEcsGroup.h>
#include <vorl/memory/UniquePtr.h>
#include <vorl/reflection/TypeInstanceHolder.h>

namespace Vorl
{

/// The store of a world. Entities of the same make lie together in a storage group, so that a system walks
/// the components it works on as arrays and looks nothing up:
///
///     store.Visit<const VelocityComponent, TransformComponent>(
///         []( Entity ent, const VelocityComponent& velocity, TransformComponent& transform ) { ... } );
///
/// An entity moves to another group when it gets or loses a component. See EcsBase for what may be done by
/// several threads.
class Ecs final : public EcsBase
{
public:
    Ecs();
    /// The same entities with copies of their components, without the values they share.
    Ecs( const Ecs& other );
    ~Ecs() override;

    using EcsBase::GetComponent;

    void* GetComponent( Entity ent, int componentId, ComponentAccess access ) override
    {
        const EntityInfo* const info = m_entityInfoVec.Find( ent );
        if ( !info ) [[unlikely]]
            LogStaleHandle( ent );
        return info && info->m_group ? info->m_group->Get( info->m_idx, componentId, access ) : nullptr;
    }

    /// As in EcsBase, without a virtual call.
    template<class Component>
    Component* GetComponent( Entity ent )
    {
        return static_cast<Component*>( GetComponent( ent, GetComponentId<Component>(),
            std::is_const_v<Component> ? COMPONENT_READ : COMPONENT_WRITE ) );
    }

    ComponentMask GetEntitySignature( Entity ent ) const override;

    static void Describe( TypeBuilder<Ecs>& type );

    /// Several components of an entity with one look-up; null for those it lacks.
    template<class... Components>
    std::tuple<Components*...> GetComponents( Entity ent )
    {
        const EntityInfo* const info = m_entityInfoVec.Find( ent );
        if ( !info || !info->m_group )
            return {};
        return { static_cast<Components*>( info->m_group->Get( info->m_idx, GetComponentId<Components>(),
            std::is_const_v<Components> ? COMPONENT_READ : COMPONENT_WRITE ) )... };
    }

    /// A new entity that has these components from the start. They are announced when all are there.
    template<class... Components>
    Entity CreateEntityWith( Components... components ) requires( sizeof...( Components ) > 0 );

    /// Gives an entity exactly these components. What it loses is announced and destroyed; what it gains gets
    /// its default value, is returned, and is left to the caller to announce.
    ComponentMask SetSignature( Entity ent, const ComponentMask& signature );

    /// False when the entity is not alive or has none of the components.
    bool RemoveComponent( Entity ent, int componentId );
    bool RemoveComponents( Entity ent, const ComponentMask& components ) override;

    template<class Component>
    bool RemoveComponent( Entity ent )
    {
        return RemoveComponent( ent, GetComponentId<Component>() );
    }

    /// Lets an entity share a value with all others that name the same hash, in place of the one of that type
    /// that it shared before. The first to name a hash gives the value, which is copied.
    void SetSharedComponent(
        Entity ent, SharedComponentHash sharedComponentHash, const void* sharedComponent );

    /// A shared value, or null.
    const void* GetSharedComponent( SharedComponentHash hash ) const;

    /// Calls the function with ( DefaultEcsGroup& ) for the groups whose entities have all components of
    /// `include`, which must not be empty, none of `exclude`, and share all the values given, in any order.
    template<class Function>
    void VisitStorageGroups( const ComponentMask& include, const ComponentMask& exclude, Function&& function,
        const SharedComponentHashes& shared = {} ) const;

    /// Appends the groups that VisitStorageGroups finds.
    void VisitStorageGroupsMatching(
        Vector<DefaultEcsGroup*>& groups, const ComponentMask& include, const ComponentMask& exclude ) const;

    /// Calls the function with ( Entity, Components&... ) for every entity that has them; `const` ones are
    /// only read. The visit goes from the last entity of a group to the first.
    template<class... Components, class Function>
    void Visit( Function&& function )
    {
        VisitStorageGroups( BuildComponentSignature<Components...>(), {},
            [&]( DefaultEcsGroup& group ) { group.ForEach<Components...>( function ); } );
    }

private:
    struct SharedComponent
    {
        int m_referenceCount = 0; ///< the entities that share it
        TypeInstanceHolder m_value;
    };

    bool AddComponents( Entity ent, const ComponentMask& components ) override;
    void* AddComponent( Entity ent, EntityInfo& info, int componentId ) override;
    void RemoveAllComponents( Entity ent ) override;

    SavedForm GetSavedForm() const override { return { "Vector_TypeHash", "TypeHash", false }; }

    /// The group of an identity, made for the first of its kind; null, with a report, when it cannot be.
    DefaultEcsGroup* GetOrCreateStorageGroup( const StorageGroupId& id );
    /// The group for the entities of another, or of none, with one component more or less. It is searched once.
    /// Null when they have nothing left, and with a report when it cannot be.
    DefaultEcsGroup* GetNeighbourGroup( DefaultEcsGroup* current, int componentId );
    DefaultEcsGroup* FindNeighbourGroup( const DefaultEcsGroup* current, int componentId );
    /// Announces what goes and moves the entity to the group of its new signature. False, with a report, when
    /// there can be no such group.
    bool ChangeSignature( Entity ent, const ComponentMask& signature );
    /// False, with a report, when those who were told have changed the entity themselves.
    bool AnnounceRemoval( Entity ent, const ComponentMask& components );
    /// False, with a report, when listeners have changed the entity.
    bool IsStillIn( Entity ent, const DefaultEcsGroup* group ) const;
    /// Moves an entity's components to another group, or destroys them. Returns its slot there.
    int MoveToGroup( Entity ent, EntityInfo& info, DefaultEcsGroup* target );
    void ReleaseSharedComponent( SharedComponentHash hash );
    /// The component of `include` that the fewest groups have; -1 when one of them, or `include`, has none.
    int FindLeastUsedComponent( const ComponentMask& include, const ComponentMask& exclude ) const;
    static bool HasAll( const SharedComponentHashes& all, const SharedComponentHashes& some );

    UnorderedMap<StorageGroupId, UniquePtr<DefaultEcsGroup>> m_signatureToGroupMap;
    DefaultEcsGroup* m_lastGroup = nullptr; // that was looked for: entities of a kind come together
    Vector<Vector<DefaultEcsGroup*>> m_componentGroupsVec; // by component id, in the order they were made
    NeighbourGroups m_firstGroups;                         // of entities that are in no group
    UnorderedMap<SharedComponentHash, SharedComponent> m_sharedComponentMap;
};

template<class... Components>
Entity Ecs::CreateEntityWith( Components... components ) requires( sizeof...( Components ) > 0 )
{
    const Entity ent = CreateEntity();
    DefaultEcsGroup* const group =
        ent.IsValid() ? GetOrCreateStorageGroup( { BuildComponentSignature<Components...>(), {} } ) : nullptr;
    if ( !group )
        return ent;
    const int slot = MoveToGroup( ent, *m_entityInfoVec.Find( ent ), group );
    ( ::new ( group->Get( slot, GetComponentId<Components>() ) ) Components( std::move( components ) ), ... );
    ( AnnounceComponent( ent, GetComponentId<Components>() ), ... );
    return ent;
}

template<class Function>
void Ecs::VisitStorageGroups( const ComponentMask& include, const ComponentMask& exclude, Function&& function,
    const SharedComponentHashes& shared ) const
{
    const int id = FindLeastUsedComponent( include, exclude );
    // The function may make entities that need new groups.
    for ( std::size_t i = 0; id >= 0 && i < m_componentGroupsVec[id].size(); ++i )
    {
        DefaultEcsGroup& group = *m_componentGroupsVec[id][i];
        if ( ( group.GetSignature() & ( include | exclude ) ) == include &&
             HasAll( group.GetId().m_sharedComponentHashVec, shared ) )
            function( group );
    }
}

} // namespace Vorl
