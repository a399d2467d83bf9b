#pragma once

#include <memory>
#include <new>
#include <type_traits>
#include <utility>

#include <vorl/memory/Allocator.h>

namespace Vorl
{

/// Whether the owner of a U may pass it on as a T.
template<class U, class T>
concept PointsTo = std::is_convertible_v<U*, T*>;

/// Destroys an object and returns its memory to the allocator that made it.
template<class T>
void DestroyAndFree( Allocator* allocator, T* object )
{
    if ( !object )
        return;
    // A base need not stand at the start of the complete object, whose address the allocator knows.
    void* memory = const_cast<std::remove_cv_t<T>*>( object );
    if constexpr ( std::is_polymorphic_v<T> )
        memory = const_cast<void*>( dynamic_cast<const void*>( object ) );
    std::destroy_at( object );
    allocator->Deallocate( memory );
}

/// Takes memory for a T from an allocator and builds it there; throws std::bad_alloc when there is none.
template<class T, class... Arguments>
T* AllocateAndConstruct( Allocator* allocator, Arguments&&... arguments )
{
    void* memory = allocator->Allocate( sizeof( T ), alignof( T ) );
    if ( !memory )
        throw std::bad_alloc();
    try
    {
        return ::new ( memory ) T( std::forward<Arguments>( arguments )... );
    }
    catch ( ... )
    {
        allocator->Deallocate( memory );
        throw;
    }
}

/// The deleter of UniquePtr: it remembers the allocator that made the object.
template<class T>
class UniquePtrDeleter
{
public:
    UniquePtrDeleter()
        : m_allocator( GetDefaultAllocatorCore() )
    {
    }

    UniquePtrDeleter( Allocator* allocator )
        : m_allocator( allocator )
    {
    }

    template<PointsTo<T> U>
    UniquePtrDeleter( const UniquePtrDeleter<U>& other )
        : m_allocator( other.GetAllocator() )
    {
    }

    void operator()( T* object ) const { DestroyAndFree( m_allocator, object ); }

    Allocator* GetAllocator() const { return m_allocator; }

private:
    Allocator* m_allocator;
};

/// An object with one owner. Its memory goes back to the allocator that it came from.
template<class T>
using UniquePtr = std::unique_ptr<T, UniquePtrDeleter<T>>;

/// A new T from the process-wide core.
template<class T, class... Arguments>
UniquePtr<T> MakeUnique( Arguments&&... arguments )
{
    AllocatorCore* core = GetDefaultAllocatorCore();
    return UniquePtr<T>( AllocateAndConstruct<T>( core, std::forward<Arguments>( arguments )... ), core );
}

} // namespace Vorl
