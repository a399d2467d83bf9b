#include <vorl/base/IdString.h>

#include <atomic>
#include <cstring>
#include <mutex>

#include <vorl/memory/FallbackAllocator.h>
#include <vorl/memory/LinearAllocator.h>
#include <vorl/memory/MallocAllocator.h>
#include <vorl/memory/Undestroyed.h>
#include <vorl/report/Report.h>

namespace Vorl
{

namespace
{

/// One known text; the bytes follow it.
struct Entry
{
    Entry* next;
    std::uint32_t hash;

    char* Text() { return reinterpret_cast<char*>( this + 1 ); }
};

// Entries are only ever added in front, so that readers need no lock. Untouched buckets take no memory.
constinit std::atomic<Entry*> g_buckets[1 << 16];
constinit std::mutex g_mutex;

/// Entries lie side by side in one large region as long as that lasts, and then on the heap.
void* AllocateEntry( std::size_t size )
{
    using Region = LinearAllocator<MallocAllocator>;
    static Undestroyed<FallbackAllocator<Region, MallocAllocator>> entries(
        std::in_place, Region::Layout( 6 << 20 ) );
    if ( void* memory = entries.object.Allocate( size, alignof( Entry ) ) )
        return memory;
    throw std::bad_alloc();
}

const char* Find( std::uint32_t hash )
{
    for ( Entry* entry = g_buckets[hash & 0xFFFF].load( std::memory_order_acquire ); entry;
          entry = entry->next )
        if ( entry->hash == hash )
            return entry->Text();
    return StringHash( hash ).IsEmpty() ? "" : nullptr;
}

} // namespace

const char* RegisterHashedString( std::uint32_t hash, UtfStringView text )
{
    if ( const char* known = Find( hash ) )
        return known;
    const std::lock_guard lock( g_mutex );
    if ( const char* known = Find( hash ) )
        return known;
    void* memory = AllocateEntry( sizeof( Entry ) + text.size() + 1 );
    std::atomic<Entry*>& bucket = g_buckets[hash & 0xFFFF];
    Entry* entry = ::new ( memory ) Entry{ bucket.load( std::memory_order_relaxed ), hash };
    std::memcpy( entry->Text(), text.data(), text.size() );
    entry->Text()[text.size()] = 0;
    bucket.store( entry, std::memory_order_release );
    return entry->Text();
}

const char* GetHashedStringText( std::uint32_t hash )
{
    if ( const char* known = Find( hash ) )
        return known;
    Assert( "it != GetHashToStringMap().end()" );
    return "";
}

IdString::IdString( UtfStringView text )
    : m_hash( StringHash::CalcHash( text ) )
    , m_text( RegisterHashedString( m_hash, text ) )
{
}

const char* IdString::GetString() const
{
    return m_text ? m_text : GetHashedStringText( m_hash );
}

const char* IdString::GetString( std::uint32_t hash )
{
    return GetHashedStringText( hash );
}

} // namespace Vorl
