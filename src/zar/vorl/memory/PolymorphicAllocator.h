#pragma once

#include <utility>

#include <vorl/memory/Allocator.h>

namespace Vorl
{

/// Makes one of this folder's building blocks an Allocator, so that containers and objects can use it:
///
///     PolymorphicAllocator<FallbackAllocator<LinearAllocator<StackBufferAllocator<256>>, WrappedAllocator>>
///         allocator;
///     UtfString text( &allocator ); // on the stack while it is short
///
/// A building block has Allocate( size, alignment ), Deallocate( pointer ), which tells whether it took the
/// block back, and Owns( pointer ).
template<class Wrapped>
class PolymorphicAllocator final : public Allocator
{
public:
    template<class... Arguments>
    explicit PolymorphicAllocator( Arguments&&... arguments )
        : m_allocator( std::forward<Arguments>( arguments )... )
    {
    }

    PolymorphicAllocator( const PolymorphicAllocator& ) = delete;
    PolymorphicAllocator& operator=( const PolymorphicAllocator& ) = delete;

    void* Allocate( std::size_t size, std::size_t alignment = 16, const ErrorLocation* = nullptr ) override
    {
        return m_allocator.Allocate( size, alignment );
    }

    void Deallocate( void* pointer ) override
    {
        if ( pointer )
            m_allocator.Deallocate( pointer );
    }

    bool Owns( Block block ) const override { return m_allocator.Owns( block.pointer ); }

private:
    Wrapped m_allocator;
};

} // namespace Vorl
