#pragma once

#include <cstdint>
#include <list>
#include <map>
#include <mutex>
#include <optional>

namespace Gpu::Vulkan
{

/// Tells which parts of something large are free.
class Room
{
public:
    explicit Room( std::uint64_t size )
        : m_size( size )
        , m_free{ { 0, size } }
    {
    }

    /// Answers where the part begins; nothing where no free one is large enough.
    std::optional<std::uint64_t> Take( std::uint64_t size, std::uint64_t alignment );
    void GiveBack( std::uint64_t start, std::uint64_t size );

    bool IsFree() const { return m_free.size() == 1 && m_free.begin()->second == m_size; }

private:
    const std::uint64_t m_size;
    std::map<std::uint64_t, std::uint64_t> m_free; ///< sizes, by where they begin
};

/// Cards allow only some thousand allocations, so what is small shares a few large blocks. A block has a `cSize`, and
/// is false when there was no memory. Any thread may call it.
template<class Block>
class Pool
{
public:
    struct Piece
    {
        Block* block = nullptr; ///< null when there was no memory
        std::uint64_t start = 0;
        std::uint64_t size = 0;
    };

    /// `arguments` are for a new block.
    template<class... Arguments>
    Piece Take( std::uint64_t size, std::uint64_t alignment, const Arguments&... arguments )
    {
        const std::lock_guard lock( m_mutex );
        for ( Entry& entry : m_entries )
            if ( const auto start = entry.room.Take( size, alignment ) )
                return { &entry.block, *start, size };
        Entry& entry = m_entries.emplace_front( arguments... );
        if ( entry.block )
            return { &entry.block, *entry.room.Take( size, alignment ), size };
        m_entries.pop_front();
        return {};
    }

    void GiveBack( const Piece& piece )
    {
        const std::lock_guard lock( m_mutex );
        for ( auto entry = m_entries.begin(); entry != m_entries.end(); ++entry )
            if ( &entry->block == piece.block )
            {
                entry->room.GiveBack( piece.start, piece.size );
                if ( entry->room.IsFree() && m_entries.size() > 1 )
                    m_entries.erase( entry );
                return;
            }
    }

private:
    struct Entry
    {
        template<class... Arguments>
        explicit Entry( const Arguments&... arguments )
            : block( Block::cSize, arguments... )
        {
        }

        Block block;
        Room room{ Block::cSize };
    };

    std::mutex m_mutex;
    std::list<Entry> m_entries;
};

} // namespace Gpu::Vulkan
