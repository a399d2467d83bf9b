#pragma once

#include <utility>

#include <vorl/memory/Allocator.h>

namespace Vorl
{

/// Serves from a first allocator and, when that has nothing, from a second one. A block goes back to the
/// first when it lies there, else to the second.
template<class Primary, class Fallback>
class FallbackAllocator
{
public:
    FallbackAllocator() = default;

    /// Both parts take their memory from the same source.
    constexpr explicit FallbackAllocator( Allocator* source )
        : m_primary( source )
        , m_fallback( source )
    {
    }

    /// The first part is built from the arguments, the second by default.
    template<class... Arguments>
    explicit FallbackAllocator( std::in_place_t, Arguments&&... arguments )
        : m_primary( std::forward<Arguments>( arguments )... )
    {
    }

    void* Allocate( std::size_t size, std::size_t alignment = 16 )
    {
        void* block = m_primary.Allocate( size, alignment );
        return block ? block : m_fallback.Allocate( size, alignment );
    }

    bool Deallocate( void* pointer )
    {
        return m_primary.Owns( pointer ) ? m_primary.Deallocate( pointer ) : m_fallback.Deallocate( pointer );
    }

    bool Owns( const void* pointer ) const { return m_primary.Owns( pointer ) || m_fallback.Owns( pointer ); }

private:
    Primary m_primary;
    Fallback m_fallback;
};

} // namespace Vorl
