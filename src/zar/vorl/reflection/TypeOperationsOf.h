#pragma once

#include <cstring>
#include <type_traits>

#include <vorl/reflection/TypeFacts.h>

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

/// Whether reflection makes a value with its first alternative: so it is for variants (ContainerTypes.h).
template<class T>
inline constexpr bool cMadeWithFirstType = false;

namespace Detail
{

template<std::size_t size, class Source>
void CopyBytes( void* object, Source* source )
{
    std::memcpy( object, source, size );
}

inline void DestroyNothing( void* ) {}

} // namespace Detail

/// The operations of a type, each its own constructor or destructor. Types that are only bytes share theirs.
template<class T>
struct OperationsOf
{
    static void Construct( void* object )
    {
        if constexpr ( cMadeWithFirstType<T> )
            ::new ( object ) T( std::in_place_index<1> );
        else if constexpr ( std::is_default_constructible_v<T> )
            ::new ( object ) T();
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
            ::new ( object ) T( static_cast<T&&>( *static_cast<T*>( source ) ) );
        else
            AbortNotConstructible( GetTypeName<T>(), std::is_abstract_v<T>, "MOVE" );
    }

    static void Destroy( void* object ) { static_cast<T*>( object )->~T(); }

    static SelfAwareType* ToSelfAware( void* object )
    {
        return const_cast<SelfAwareType*>( Vorl::ToSelfAware( static_cast<T*>( object ) ) );
    }

    static void* FromSelfAware( SelfAwareType* object ) { return dynamic_cast<T*>( object ); }

    static consteval TypeOperations Get()
    {
        TypeOperations operations{ .construct = &Construct,
            .copyable = IsCopyable<T>::value,
            .polymorphic = std::is_polymorphic_v<T>,
            .constructible = std::is_default_constructible_v<T>,
            .movable = std::is_move_constructible_v<T> };
        if constexpr ( std::is_trivially_copyable_v<T> && IsCopyable<T>::value &&
                       std::is_move_constructible_v<T> && !std::is_empty_v<T> )
        {
            operations.copyConstruct = &Detail::CopyBytes<sizeof( T ), const void>;
            operations.moveConstruct = &Detail::CopyBytes<sizeof( T ), void>;
            operations.destroy = &Detail::DestroyNothing;
        }
        else
        {
            operations.copyConstruct = &CopyConstruct;
            operations.moveConstruct = &MoveConstruct;
            operations.destroy = &Destroy;
        }
        if constexpr ( std::is_base_of_v<SelfAwareType, T> )
        {
            operations.toSelfAware = &ToSelfAware;
            operations.fromSelfAware = &FromSelfAware;
        }
        return operations;
    }
};

} // namespace Vorl
