#pragma once

#include <array>
#include <atomic>
#include <bit>

#include <vorl/entity/Entity.h>
#include <vorl/memory/Allocator.h>

namespace Vorl
{

class DefaultEcsGroup;

/// What a store keeps of an entity.
struct EntityInfo
{
    DefaultEcsGroup* m_group = nullptr; ///< where an Ecs stores its components; null when it has none
    std::int32_t m_idx = -1;            ///< its slot there
    std::uint16_t m_state = 0;          ///< its generation, and above that whether it is in use
};

/// The records of a store, by entity index. They never move: other threads may read some while new ones are
/// added. Each chunk holds as many records as all before it.
class EntityInfoTable
{
public:
    EntityInfoTable() = default;
    ~EntityInfoTable();

    EntityInfoTable( const EntityInfoTable& ) = delete;
    EntityInfoTable& operator=( const EntityInfoTable& ) = delete;

    /// The record of an index, or null when the table does not reach that far.
    EntityInfo* Get( std::uint32_t index ) const
    {
        return index < m_count.load( std::memory_order_acquire ) ? GetPlace( index ) : nullptr;
    }

    /// The record of a live entity, or null.
    EntityInfo* Find( Entity ent ) const
    {
        EntityInfo* const info = Get( ent.GetIndex() );
        const std::uint16_t live = std::uint8_t( ent.GetGeneration() ) | cInUse;
        return info && GetState( *info ) == live && ent.IsValid() ? info : nullptr;
    }

    /// Makes an entity live; the table grows to its index. For one thread at a time.
    EntityInfo& Add( Entity ent );

    /// Ends an entity. Its record keeps the generation.
    void Remove( EntityInfo& info )
    {
        SetState( info, info.m_state & ~cInUse );
        SetLiveCount( GetLiveCount() - 1 );
    }

    std::uint32_t GetLiveCount() const { return m_liveCount.load( std::memory_order_relaxed ); }

    static bool IsInUse( const EntityInfo& info ) { return GetState( info ) & cInUse; }

    static std::uint8_t GetGeneration( const EntityInfo& info ) { return std::uint8_t( GetState( info ) ); }

private:
    static constexpr std::uint16_t cInUse = 0x100;
    static constexpr int cFirstChunkBits = 10;
    static constexpr std::uint32_t cFirstChunk = 1u << cFirstChunkBits;

    void AddRecord();

    /// Within a chunk that is there.
    EntityInfo* GetPlace( std::uint32_t index ) const
    {
        const std::uint32_t position = index + cFirstChunk;
        const int chunk = std::bit_width( position ) - cFirstChunkBits - 1;
        return m_chunks[chunk] + ( position - ( cFirstChunk << chunk ) );
    }

    static std::uint16_t GetState( const EntityInfo& info )
    {
        return std::atomic_ref( const_cast<std::uint16_t&>( info.m_state ) )
            .load( std::memory_order_acquire );
    }

    static void SetState( EntityInfo& info, std::uint16_t state )
    {
        std::atomic_ref( info.m_state ).store( state, std::memory_order_release );
    }

    void SetLiveCount( std::uint32_t count ) { m_liveCount.store( count, std::memory_order_relaxed ); }

    std::array<EntityInfo*, Entity::cIndexBits - cFirstChunkBits + 1> m_chunks{};
    std::atomic<std::uint32_t> m_count = 0; ///< of the records, which readers see when they are there
    std::atomic<std::uint32_t> m_liveCount = 0;
};

} // namespace Vorl
