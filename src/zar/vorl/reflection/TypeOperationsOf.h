#pragma once

#include <type_traits>

#include <vorl/memory/SharedPtr.h>
#include <vorl/reflection/Type.h>

namespace Vorl
{

/// Whether a type can be copied. The standard trait says yes to a container whose elements cannot be; the
/// containers therefore answer for their elements (ContainerTypes.h), and a class that holds such a container
/// deletes its copy constructor or declares only the moving one.
template<class T>
struct IsCopyable : std::is_copy_constructible<T>
{
};

/// Reports "ERROR:  type: `NAME` is not DEFAULT constructible" and the like, and ends the run.
[[noreturn]] void AbortNotConstructible( const char* typeName, bool abstract, const char* how );

/// Builds what a type's objects are when reflection makes them: the value of the default constructor, except
/// for variants (ContainerTypes.h).
template<class T>
struct DefaultValue
{
    static void Construct( void* object ) { ::new ( object ) T(); }
};

/// The operations of a type, each its own constructor, destructor or pointer.
template<class T>
struct OperationsOf
{
    static void Construct( void* object )
    {
        if constexpr ( std::is_default_constructible_v<T> )
            DefaultValue<T>::Construct( object );
        else
            AbortNotConstructible( GetTypeName<T>(), std::is_abstract_v<T>, "DEFAULT" );
    }

    static void CopyConstruct( void* object, const void* source )
    {
        if constexpr ( IsCopyable<T>::value )
            ::new ( object ) T( *static_cast<const T*>( source ) );
        else
            AbortNotConstructible( GetTypeName<T>(), std::is_abstract_v<T>, "COPY" );
    }

    static void MoveConstruct( void* object, void* source )
    {
        if constexpr ( std::is_move_constructible_v<T> )
            ::new ( object ) T( std::move( *static_cast<T*>( source ) ) );
        else
            AbortNotConstructible( GetTypeName<T>(), std::is_abstract_v<T>, "MOVE" );
    }

    static void Destroy( void* object ) { static_cast<T*>( object )->~T(); }

    static void* Dereference( void* storage, PointerKind kind )
    {
        switch ( kind )
        {
        case PT_RAW:
            return const_cast<void*>( static_cast<const void*>( *static_cast<T**>( storage ) ) );
        case PT_SHARED:
            return const_cast<void*>(
                static_cast<const void*>( static_cast<SharedPtr<T>*>( storage )->get() ) );
        case PT_UNIQUE:
            return const_cast<void*>(
                static_cast<const void*>( static_cast<UniquePtr<T>*>( storage )->get() ) );
        default:
            return storage;
        }
    }

    static void Own( void* storage, PointerKind kind, void* object )
    {
        if ( kind == PT_SHARED )
            static_cast<SharedPtr<T>*>( storage )->Reset( static_cast<T*>( object ) );
        else if ( kind == PT_UNIQUE )
            *static_cast<UniquePtr<T>*>( storage ) = UniquePtr<T>( static_cast<T*>( object ) );
    }

    static SelfAwareType* ToSelfAware( void* object ) { return static_cast<T*>( object ); }

    static void* FromSelfAware( SelfAwareType* object ) { return dynamic_cast<T*>( object ); }

    static constexpr TypeOperations Get()
    {
        TypeOperations operations{ &Construct, &CopyConstruct, &MoveConstruct, &Destroy, &Dereference, &Own,
            nullptr, nullptr, IsCopyable<T>::value, std::is_polymorphic_v<T>,
            std::is_default_constructible_v<T>, std::is_move_constructible_v<T> };
        if constexpr ( std::is_base_of_v<SelfAwareType, T> )
        {
            operations.toSelfAware = &ToSelfAware;
            operations.fromSelfAware = &FromSelfAware;
        }
        return operations;
    }
};

} // namespace Vorl
