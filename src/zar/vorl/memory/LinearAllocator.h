#pragma once

#include <cstdint>

#include <vorl/memory/WrappedAllocator.h>

namespace Vorl
{

/// A buffer inside the object, as the region of a LinearAllocator that lives on the stack.
template<std::size_t Size>
class StackBufferAllocator
{
public:
    static constexpr std::size_t cSize = Size;

    void* Allocate( std::size_t size ) { return size <= Size ? m_buffer : nullptr; }

    void Deallocate( void* ) {}

private:
    alignas( 16 ) std::byte m_buffer[Size];
};

/// Hands out one region from front to back; each block begins where the one before ended, or at the next
/// address with the alignment that is asked for. Single blocks are never reused: the memory comes back with
/// Rewind and when the allocator is destroyed. For one thread at a time.
template<class Backing = WrappedAllocator>
class LinearAllocator
{
public:
    /// The size of the region; a stack buffer knows its own.
    struct Layout
    {
        constexpr Layout( std::size_t bytes = Backing::cSize )
            : size( bytes )
        {
        }

        bool Fits( std::size_t request ) const { return request <= size; }

        std::size_t size;
    };

    template<class... Source>
    explicit LinearAllocator( const Layout& layout = Layout(), Source... source )
        : m_backing( source... )
        , m_start( layout.size ? static_cast<std::byte*>( m_backing.Allocate( layout.size ) ) : nullptr )
        , m_position( m_start )
        , m_end( m_start ? m_start + layout.size : nullptr )
    {
    }

    ~LinearAllocator() { m_backing.Deallocate( m_start ); }

    LinearAllocator( const LinearAllocator& ) = delete;
    LinearAllocator& operator=( const LinearAllocator& ) = delete;

    void* Allocate( std::size_t size, std::size_t alignment = 1 )
    {
        const std::size_t gap = -reinterpret_cast<std::uintptr_t>( m_position ) & ( alignment - 1 );
        const std::size_t room = m_end - m_position;
        if ( gap > room || size > room - gap )
            return nullptr;
        std::byte* block = m_position + gap;
        m_position = block + size;
        return block;
    }

    bool Deallocate( void* pointer ) { return Owns( pointer ); }

    bool Owns( const void* pointer ) const { return pointer >= m_start && pointer < m_end; }

    /// Makes the whole region free again.
    void Rewind() { m_position = m_start; }

private:
    Backing m_backing;
    std::byte* m_start;
    std::byte* m_position;
    std::byte* m_end;
};

} // namespace Vorl
