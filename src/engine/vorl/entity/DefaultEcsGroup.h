#pragma once

#include <vorl/concurrent/MutualAccessDetector.h>
#include <vorl/entity/EcsBase.h>
#include <vorl/entity/SharedComponentHash.h>

namespace Vorl
{

/// What the entities of a storage group have in common: their component types and the values they share.
struct StorageGroupId
{
    ComponentMask m_signature;
    SharedComponentHashes m_sharedComponentHashVec;

    bool IsEmpty() const { return m_signature.IsEmpty() && m_sharedComponentHashVec.empty(); }

    std::uint64_t GetHash() const;
    bool operator==( const StorageGroupId& ) const = default;
};

/// The groups that entities have gone to from one place, by the one component that they got or lost on the way.
class NeighbourGroups
{
public:
    /// Null until somebody sets it.
    DefaultEcsGroup*& operator[]( int componentId )
    {
        if ( std::size_t( componentId ) >= m_groups.size() )
            m_groups.resize( componentId + 1 );
        return m_groups.data()[componentId];
    }

private:
    Vector<DefaultEcsGroup*> m_groups;
};

/// The components of all entities of the same make. Entities have dense slots, in which the last one takes
/// the place of one that goes. Slots are cut into pages, in which the values of a type stand side by side:
///
///     group.ForEach<const VelocityComponent, TransformComponent>(
///         []( Entity ent, const VelocityComponent& velocity, TransformComponent& transform ) { ... } );
///
/// `const` marks what is only read: the other types are noted as changed on every page visited. Visits go
/// from the last slot to the first. Groups live as long as their store.
class DefaultEcsGroup
{
public:
    /// What the components of a page's entities take at most.
    static constexpr int cPageSize = 16384;

    /// Every component type must have its manager. That a page is too small for one entity with all of them
    /// is reported; GetEntitiesPerPage is 0 then, and nothing can be added.
    DefaultEcsGroup( EcsBase& ecs, const StorageGroupId& id );
    ~DefaultEcsGroup();

    DefaultEcsGroup( const DefaultEcsGroup& ) = delete;
    DefaultEcsGroup& operator=( const DefaultEcsGroup& ) = delete;

    const StorageGroupId& GetId() const { return m_id; }

    const ComponentMask& GetSignature() const { return m_id.m_signature; }

    int GetEntityCount() const { return m_entityCount; }

    Entity GetEntity( int slot ) const { return GetRow( slot ).GetEntity(); }

    int GetPageCount() const { return int( m_pageVec.size() ); }

    int GetEntitiesPerPage() const { return m_entitiesPerPage; }

    /// Calls the function with ( Entity, Component&... ) for every entity.
    template<class... Components, class Function>
    void ForEach( Function&& function )
    {
        VisitPages<Components...>(
            [&]( int count, const Entity* entities, Components*... components )
            {
                for ( int row = count - 1; row >= 0; --row )
                    function( entities[row], components[row]... );
            } );
    }

    /// Calls the function with ( int count, const Entity*, Component*... ) for every page that is not empty:
    /// arrays of that many entities and their components, for a loop of one's own.
    template<class... Components, class Function>
    void VisitPages( Function&& function )
    {
        VisitPages<Components...>( 0, GetPageCount(), function );
    }

    /// VisitPages for those from `first` to before `last`, so that a large group can be shared out.
    template<class... Components, class Function>
    void VisitPages( int first, int last, Function&& function );

    /// The address of a component; null when the group does not have its type.
    void* Get( int slot, int componentId, ComponentAccess access = COMPONENT_READ )
    {
        m_accessDetector.CheckShared();
        Column* const column = FindColumn( componentId );
        if ( !column )
            return nullptr;
        if ( access == COMPONENT_WRITE )
            column->MarkChanged( GetPageOf( slot ), m_ecs.GetVersion() );
        return GetRow( slot ).Get( *column );
    }

    /// The version of the last write to a component type: in a page, or anywhere in the group.
    std::uint32_t GetPageVersion( int page, int componentId ) const;
    std::uint32_t GetColumnVersion( int componentId ) const;

    // For the stores, which keep track of who has which slot.

    /// Gives an entity the next slot. Its components are not constructed.
    int Add( Entity ent );

    /// Frees a slot. Its components go to one of another group, as far as they have a place there; the others are
    /// destroyed. Returns the entity that has the slot now: the last one, whose components are announced as moved,
    /// or none when it was the last itself.
    Entity Remove( int slot, DefaultEcsGroup* target = nullptr, int targetSlot = -1 );

    NeighbourGroups& GetNeighbours() { return m_neighbours; }

    /// Destroys all components without telling anybody: their managers may serve other stores.
    void DestroyAll();

private:
    struct Column
    {
        const SharedPtr<ComponentManagerBase>& m_manager; ///< in the store, where another may replace it
        int m_componentId;
        int m_offset;         ///< of the first value in a page that has its memory for itself
        std::int64_t m_index; ///< among the columns of a page
        std::int64_t m_size;
        std::uint32_t m_version;
        Vector<std::uint32_t> m_pageVersions;

        void MarkChanged( int page, std::uint32_t version )
        {
            // Several threads may write different entities of a page at once.
            const auto raise = [version]( std::uint32_t& stored )
            {
                const std::atomic_ref present( stored );
                if ( present.load( std::memory_order_relaxed ) < version )
                    present.store( version, std::memory_order_relaxed );
            };
            raise( m_pageVersions.data()[page] );
            raise( m_version );
        }
    };

    /// Several pages share a block of memory, in which each column goes on from one page to the next. So a
    /// visit reads few long stretches, as from plain arrays, which the processor fetches ahead of time.
    struct Page
    {
        std::byte* m_block;
        int m_pagesInBlock;
        int m_firstRow; ///< its first row in the columns of the block
    };

    /// Where the values of a slot lie.
    struct Row
    {
        std::byte* const* m_columns; ///< of the page: that of the entities, then those of the components
        std::int64_t m_index;

        Entity& GetEntity() const { return reinterpret_cast<Entity*>( m_columns[0] )[m_index]; }

        void* Get( const Column& column ) const
        {
            return m_columns[column.m_index] + m_index * column.m_size;
        }
    };

    static constexpr int cMaxPagesInBlock = 64;
    /// Enough for GetPageOf to be exact with every slot and every number of entities in a page.
    static constexpr int cFractionBits = Entity::cIndexBits + std::bit_width( unsigned( cPageSize ) );

    /// Held while an entity comes or goes. That somebody visits the others meanwhile is reported.
    MutualAccessDetector::ExclusiveScope BeginChange()
    {
        if ( m_accessDetector.IsShared() ) [[unlikely]]
            LogVisited();
        return MutualAccessDetector::ExclusiveScope( m_accessDetector );
    }

    void LogVisited() const;

    /// Lays the columns out in a page; returns the bytes that this takes.
    std::size_t PlaceColumns();
    void AddPage();
    void RemoveLastPage();
    void Release( const Page& page );

    /// A division would take as long as all the rest of a look-up.
    int GetPageOf( int slot ) const
    {
        return int( std::uint64_t( slot ) * m_pagesPerEntity >> cFractionBits );
    }

    Row GetRow( int slot ) const
    {
        const std::int64_t page = GetPageOf( slot );
        return { m_pageColumns.data() + page * m_columnCount, slot - page * m_entitiesPerPage };
    }

    /// Null for a type that the group does not have.
    const Column* FindColumn( int componentId ) const
    {
        return GetSignature().Test( componentId ) ? &m_columns.data()[m_columnOfId[componentId]] : nullptr;
    }

    Column* FindColumn( int componentId )
    {
        return const_cast<Column*>( std::as_const( *this ).FindColumn( componentId ) );
    }

    EcsBase& m_ecs;
    const StorageGroupId m_id;
    std::array<std::uint8_t, ComponentMask::cSize> m_columnOfId{}; // for the types that it has
    Vector<Column> m_columns;                                      // by component id
    std::int64_t m_columnCount = 0;                                // in a page, with that of the entities
    int m_entitiesPerPage = 0;
    int m_entityCount = 0;
    std::uint64_t m_pagesPerEntity = 0; // as a fraction, rounded up
    Vector<Page> m_pageVec;
    Vector<std::byte*> m_pageColumns; // the columns of the first page, then those of the second...
    std::uint32_t m_addedVersion = 0; // all columns of the last page have it, or a later one
    Page m_sparePage{}; // the first one of the block released last, for an entity that comes and goes
    NeighbourGroups m_neighbours;
    MutualAccessDetector m_accessDetector;
};

template<class... Components, class Function>
void DefaultEcsGroup::VisitPages( int first, int last, Function&& function )
{
    const MutualAccessDetector::SharedScope scope( m_accessDetector );
    const ComponentMask missing = m_ecs.BuildComponentSignature<Components...>() & ~GetSignature();
    VORL_ASSERT( missing.IsEmpty() );
    if ( !missing.IsEmpty() )
        return;
    [[maybe_unused]] const std::uint32_t version = m_ecs.GetVersion();
    for ( int page = last - 1; page >= first; --page )
    {
        const int count = std::min( m_entitiesPerPage, m_entityCount - page * m_entitiesPerPage );
        if ( count <= 0 )
            continue;
        const Row firstRow = GetRow( page * m_entitiesPerPage );
        function( count, &std::as_const( firstRow.GetEntity() ),
            static_cast<Components*>(
                firstRow.Get( *FindColumn( m_ecs.GetComponentId<Components>() ) ) )... );
        ( ( std::is_const_v<Components> ||
              ( FindColumn( m_ecs.GetComponentId<Components>() )->MarkChanged( page, version ), true ) ),
            ... );
    }
}

} // namespace Vorl
