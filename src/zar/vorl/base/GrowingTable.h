#pragma once

#include <atomic>
#include <cstdint>
#include <utility>

namespace Vorl
{

/// A hash table to which values only ever come, so that any thread reads it without a lock. Those who add take
/// turns, under a mutex of their own:
///
///     if ( const auto* found = table.Find( key ) )
///         return *found;
///     const std::lock_guard lock( mutex );
///     ... look once more ...
///     return table.Add( key, value );
template<class Value, std::size_t cBucketCount = 1024>
class GrowingTable
{
public:
    GrowingTable() = default;

    ~GrowingTable() { Clear(); }

    /// The newest value of that key that a function accepts, or null.
    template<class Accepts>
    const Value* Find( std::uint64_t key, Accepts accepts ) const
    {
        const Entry* entry = m_buckets[key % cBucketCount].load( std::memory_order_acquire );
        while ( entry && !( entry->key == key && accepts( entry->value ) ) )
            entry = entry->next;
        return entry ? &entry->value : nullptr;
    }

    const Value* Find( std::uint64_t key ) const
    {
        return Find( key, []( const Value& ) { return true; } );
    }

    /// The value stays where it is. A key may have several.
    const Value& Add( std::uint64_t key, Value value )
    {
        std::atomic<const Entry*>& bucket = m_buckets[key % cBucketCount];
        const Entry* entry = new Entry{ key, std::move( value ), bucket.load( std::memory_order_relaxed ) };
        bucket.store( entry, std::memory_order_release );
        return entry->value;
    }

    template<class Function>
    void Visit( Function function ) const
    {
        for ( const std::atomic<const Entry*>& bucket : m_buckets )
            for ( const Entry* entry = bucket.load( std::memory_order_acquire ); entry; entry = entry->next )
                function( entry->value );
    }

    /// Only while nobody else uses it.
    void Clear()
    {
        for ( std::atomic<const Entry*>& bucket : m_buckets )
            for ( const Entry* entry = bucket.exchange( nullptr ); entry; )
                delete std::exchange( entry, entry->next );
    }

private:
    struct Entry
    {
        std::uint64_t key;
        Value value;
        const Entry* next; ///< in its bucket
    };

    std::atomic<const Entry*> m_buckets[cBucketCount]{};
};

} // namespace Vorl
