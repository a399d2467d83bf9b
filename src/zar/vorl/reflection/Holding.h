#pragma once

#include <cstdint>

#include <vorl/memory/SharedPtr.h>

namespace Vorl
{

enum PointerKind : std::uint8_t
{
    PT_VALUE = 0,  ///< in place
    PT_RAW = 1,    ///< a plain pointer
    PT_SHARED = 2, ///< a SharedPtr
    PT_UNIQUE = 4  ///< a UniquePtr
};

/// How a field or an element holds its value: in place, or behind a pointer of some kind.
struct Holding
{
    PointerKind kind;
    /// The object behind the storage; null for an empty pointer.
    void* ( *get )( void* storage );
    /// Lets the pointer own a heap object from the engine's allocator, or nothing; what it held goes. Null where
    /// nothing is owned.
    void ( *own )( void* storage, void* object );
    /// Hands on what one pointer holds to another; null for values in place.
    void ( *move )( void* storage, void* source );
};

extern const Holding cInPlace;

/// What a member's type says about its field: the type of the value and how it is held.
template<class Member>
struct FieldTraits
{
    using Value = Member;
    static constexpr const Holding& cHolding = cInPlace;
};

template<class T>
struct FieldTraits<T*>
{
    using Value = std::remove_const_t<T>;

    static void* Get( void* storage ) { return const_cast<Value*>( *static_cast<T**>( storage ) ); }

    static void Move( void* storage, void* source )
    {
        *static_cast<T**>( storage ) = *static_cast<T**>( source );
    }

    static constexpr Holding cHolding{ PT_RAW, &Get, nullptr, &Move };
};

template<class Pointer, PointerKind kind>
struct OwnerTraits
{
    using Value = std::remove_const_t<typename Pointer::element_type>;

    static void* Get( void* storage )
    {
        return const_cast<Value*>( static_cast<Pointer*>( storage )->get() );
    }

    static void Own( void* storage, void* object )
    {
        *static_cast<Pointer*>( storage ) = object ? Pointer( static_cast<Value*>( object ) ) : Pointer();
    }

    static void Move( void* storage, void* source )
    {
        *static_cast<Pointer*>( storage ) = std::move( *static_cast<Pointer*>( source ) );
    }

    static constexpr Holding cHolding{ kind, &Get, &Own, &Move };
};

template<class T>
struct FieldTraits<SharedPtr<T>> : OwnerTraits<SharedPtr<T>, PT_SHARED>
{
};

template<class T>
struct FieldTraits<UniquePtr<T>> : OwnerTraits<UniquePtr<T>, PT_UNIQUE>
{
};

} // namespace Vorl
