#pragma once

#include <vorl/reflection/FactsOf.h>
#include <vorl/reflection/TypeRegistrar.h>
#include <vorl/reflection/TypeRegistry.h>

/// How a type describes itself: once, beside its declaration. Construction, copying, comparison, text form,
/// registration and script access follow from it.
///
///     struct SpawnPointComponent
///     {
///         IdString blueprint;
///         bool disabled = false;
///
///         static void Describe( TypeBuilder<SpawnPointComponent>& type )
///         {
///             type.Field( "blueprint", &SpawnPointComponent::blueprint );
///             type.Field( "disabled", &SpawnPointComponent::disabled );
///         }
///     };
///
/// In a header that shall not know reflection it is `static void Describe( auto& type )`. A type that cannot have
/// members of its own for this gets a free function `Describe` instead. The module then names its types once:
/// `static const bool s_filed = FileTypes<SpawnPointComponent, ...>();`
namespace Vorl
{

/// Whether the compiler would try to copy a member of a class and fail: a container of owning pointers claims
/// that it can be copied. A class with a copy constructor of its own says `static constexpr bool cCopiesByHand`.
template<class T, class Member>
concept CopiedInVain =
    !IsCopyable<Member>::value && std::is_copy_constructible_v<Member> && IsCopyable<T>::value && !requires
{
    T::cCopiesByHand;
};

/// Fits a serializer that knows its value's type to the common form. It may leave out the name.
template<class Value, auto serializer>
bool CallSerializer( SerializationArchive& archive, void* value, const char* name, const Type& )
{
    if constexpr ( std::is_invocable_v<decltype( serializer ), SerializationArchive&, Value&, const char*> )
        return serializer( archive, *static_cast<Value*>( value ), name );
    else
        return serializer( archive, *static_cast<Value*>( value ) );
}

/// A field being described; see Vorl::Field for attributes and flags.
template<class Value>
class FieldBuilder
{
public:
    explicit FieldBuilder( Field& field )
        : m_field( field )
    {
    }

    template<class A, class... Arguments>
    FieldBuilder& Attribute( Arguments&&... arguments )
    {
        m_field.AddAttribute<A>( std::forward<Arguments>( arguments )... );
        return *this;
    }

    FieldBuilder& Flags( std::uint8_t flags )
    {
        m_field.AddFlags( flags );
        return *this;
    }

    /// Stores the field by a function: bool ( SerializationArchive&, Value&, const char* name ).
    template<auto serializer>
    FieldBuilder& Serializer()
    {
        m_field.SetCustomSerializer( &CallSerializer<Value, serializer> );
        return *this;
    }

private:
    Field& m_field;
};

/// The part of TypeBuilder that is the same for all types, and so is compiled once.
class TypeBuilderBase
{
public:
    explicit TypeBuilderBase( Type& type )
        : m_type( type )
    {
    }

    Type& GetType() { return m_type; }

protected:
    using Place = std::source_location;

    template<class Member, class As = Member>
    FieldBuilder<Member> Add( const char* name, std::int64_t offset, Place place )
    {
        using Traits = FieldTraits<As>;
        return FieldBuilder<Member>(
            m_type.AddField( name, cFactsOf<typename Traits::Value>, offset, Traits::cHolding, place ) );
    }

    /// A pointer to a data member is its offset.
    template<class Object, class Member, class Owner>
    [[gnu::always_inline]] static std::int64_t OffsetOf( Member Owner::*member )
    {
        return __builtin_bit_cast( std::ptrdiff_t, static_cast<Member Object::*>( member ) );
    }

    Type& m_type;
};

template<class T>
class TypeBuilder : public TypeBuilderBase
{
public:
    using TypeBuilderBase::TypeBuilderBase;

    /// A member that is stored under a name.
    template<class Member, class Owner>
    FieldBuilder<Member> Field( const char* name, Member Owner::*member, Place place = Place::current() )
    {
        static_assert( !CopiedInVain<T, Member>, "a container of owning pointers cannot be copied: give its "
                                                 "class `C() = default; C( C&& ) = default; "
                                                 "C& operator=( C&& ) = default;`, or a copy constructor and "
                                                 "`static constexpr bool cCopiesByHand = true;`" );
        return Add<Member>( name, OffsetOf<T>( member ), place );
    }

    /// A member of a member: `type.Field( "scale", &TransformComponent::local, &Math::Transform::scale )`.
    template<class Outer, class Owner, class Member, class Inner>
    FieldBuilder<Member> Field(
        const char* name, Outer Owner::*outer, Member Inner::*member, Place place = Place::current() )
    {
        return Add<Member>( name, OffsetOf<T>( outer ) + OffsetOf<Outer>( member ), place );
    }

    /// A member that is described as another type of the same layout, for example an enumeration as its number.
    template<class As, class Member, class Owner>
    FieldBuilder<Member> FieldAs( const char* name, Member Owner::*member, Place place = Place::current() )
    {
        static_assert(
            sizeof( As ) == sizeof( Member ), "a field is described only as a type of its own size" );
        return Add<Member, As>( name, OffsetOf<T>( member ), place );
    }

    /// Says by which name files know the type, so that renaming the class cannot make them unreadable.
    template<FixedText name>
    TypeBuilder& KnownAs()
    {
        static_assert(
            UtfStringView( name ) == GetTypeName<T>(), "files know this type by another name: keep that with "
                                                       "`VORL_TYPE_NAME( C, \"Name\" );` behind it" );
        return *this;
    }

    /// The reflected base: its fields belong to this type too.
    template<class B>
    TypeBuilder& Base( Place place = Place::current() )
    {
        m_type.SetBaseType( m_type.GetRegistry().EditType( cFactsOf<B>, place ),
            []( void* object ) -> void* { return static_cast<B*>( static_cast<T*>( object ) ); } );
        return *this;
    }

    /// The members that are no fields belong to the running object: pointers, callbacks, caches, of any type.
    /// They are not stored or compared, and a loaded object has them as its constructor left them. Without
    /// this, a component whose fields do not fill it is taken to have forgotten one.
    TypeBuilder& RestIsRunTime() { return Flags( TF_REST_IS_RUN_TIME ); }

    TypeBuilder& Flags( std::uint32_t flags )
    {
        m_type.AddFlags( flags );
        return *this;
    }

    /// The enumerators from 0 to a last one under their own names; a number without enumerator is left out.
    template<auto last>
    TypeBuilder& ValuesUpTo() requires std::is_enum_v<T>
    {
        const auto addAll = [this]<std::size_t... i>( std::index_sequence<i...> )
        {
            ( AddEnumerator<T( i )>(), ... );
        };
        addAll( std::make_index_sequence<std::size_t( last ) + 1>() );
        return *this;
    }

    /// One enumerator under another name.
    TypeBuilder& Value( const char* name, T value ) requires std::is_enum_v<T>
    {
        m_type.EditEnumInfo().AddValue( name, std::int64_t( value ) );
        return *this;
    }

    /// Stores the type by a function in place of its fields: bool ( SerializationArchive&, T&, const char* name ).
    template<auto serializer>
    TypeBuilder& Serializer()
    {
        m_type.SetCustomSerializer( &CallSerializer<T, serializer> );
        return *this;
    }

    /// Compares by a function in place of the fields: int ( const T&, const T& ).
    template<auto compare>
    TypeBuilder& Compare()
    {
        m_type.SetCompare( []( const void* left, const void* right, const Type& ) -> int
            { return compare( *static_cast<const T*>( left ), *static_cast<const T*>( right ) ); } );
        return *this;
    }

    /// Compares by the type's own ==, for values that have no fields here.
    TypeBuilder& CompareWhole()
    {
        return Compare<[]( const T& left, const T& right ) { return left == right ? 0 : 1; }>();
    }

private:
    template<auto value>
    void AddEnumerator()
    {
        if constexpr ( constexpr UtfStringView cName = Detail::EnumeratorName<value>(); !cName.empty() )
            m_type.EditEnumInfo().AddValue( cName, std::int64_t( value ) );
    }
};

/// Makes the description of a type complete. Done twice, its fields are reported.
template<class T>
void RegisterType( TypeRegistry& registry )
{
    registry.Register( cFactsOf<T>, &DescribeType<T> );
}

/// Files the types of a module for registration; its result keeps a static object alive that calls it.
template<class... Types>
bool FileTypes( std::source_location place = std::source_location::current() )
{
    ( GetTypeRegistrar().File( cFactsOf<Types>, &DescribeType<Types>, place ), ... );
    return true;
}

template<class T>
Type& TypeRegistry::EditType( std::source_location place )
{
    return EditType( cFactsOf<std::remove_const_t<T>>, place );
}

template<class T>
const Type* TypeRegistry::GetType( std::source_location place )
{
    return &EditType( cFactsOf<std::remove_const_t<T>>, place );
}

} // namespace Vorl
