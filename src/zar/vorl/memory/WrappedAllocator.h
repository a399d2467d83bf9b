#pragma once

#include <vorl/memory/Allocator.h>

namespace Vorl
{

/// Any Allocator as a part of a composed one; by default the process-wide core.
class WrappedAllocator
{
public:
    constexpr WrappedAllocator( Allocator* allocator )
        : m_allocator( allocator )
    {
    }

    WrappedAllocator()
        : m_allocator( GetDefaultAllocatorCore() )
    {
    }

    void* Allocate( std::size_t size, std::size_t alignment = 16 )
    {
        return m_allocator->Allocate( size, alignment );
    }

    bool Deallocate( void* pointer )
    {
        m_allocator->Deallocate( pointer );
        return true;
    }

    bool Owns( const void* pointer ) const
    {
        return m_allocator->Owns( { const_cast<void*>( pointer ), 0 } );
    }

private:
    Allocator* m_allocator;
};

} // namespace Vorl
