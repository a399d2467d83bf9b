#pragma once

#include <vorl/memory/UniquePtr.h>

namespace Vorl
{

/// An object with several owners: the standard shared pointer, whose last owner returns the memory to the
/// allocator that the object came from.
template<class T>
class SharedPtr : public std::shared_ptr<T>
{
    using Base = std::shared_ptr<T>;

public:
    SharedPtr() = default;

    SharedPtr( std::nullptr_t ) {}

    /// Takes over an object that was made with AllocateAndConstruct from the allocator.
    explicit SharedPtr( T* object, Allocator* allocator = GetDefaultAllocatorCore() )
        : Base( object, UniquePtrDeleter<T>( allocator ) )
    {
    }

    template<PointsTo<T> U>
    SharedPtr( const SharedPtr<U>& other )
        : Base( other )
    {
    }

    template<PointsTo<T> U>
    SharedPtr( SharedPtr<U>&& other ) noexcept
        : Base( std::move( other ) )
    {
    }

    /// Shares an object that a standard shared pointer owns already, for example after a cast.
    SharedPtr( Base other )
        : Base( std::move( other ) )
    {
    }

    /// Owns the object instead of the present one.
    void Reset( T* object = nullptr, Allocator* allocator = GetDefaultAllocatorCore() )
    {
        if ( object )
            Base::reset( object, UniquePtrDeleter<T>( allocator ) );
        else
            Base::reset();
    }
};

/// A new shared T from the process-wide core.
template<class T, class... Arguments>
SharedPtr<T> MakeShared( Arguments&&... arguments )
{
    return SharedPtr<T>(
        AllocateAndConstruct<T>( GetDefaultAllocatorCore(), std::forward<Arguments>( arguments )... ) );
}

} // namespace Vorl
