#pragma once

#include <vorl/reflection/ContainerAccessor.h>
#include <vorl/reflection/TypeOperationsOf.h>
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

/// What a member's type says about its field: the type of the value and how it is held.
template<class Member>
struct FieldTraits
{
    using Value = Member;
    static constexpr PointerKind cPointerKind = PT_VALUE;
};

template<class T>
struct FieldTraits<T*>
{
    using Value = T;
    static constexpr PointerKind cPointerKind = PT_RAW;
};

template<class T>
struct FieldTraits<SharedPtr<T>>
{
    using Value = T;
    static constexpr PointerKind cPointerKind = PT_SHARED;
};

template<class T>
struct FieldTraits<UniquePtr<T>>
{
    using Value = T;
    static constexpr PointerKind cPointerKind = PT_UNIQUE;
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

template<class T>
class TypeBuilder
{
public:
    explicit TypeBuilder( Type& type )
        : m_type( type )
    {
    }

    /// A member that is stored under a name.
    template<class Member, class Owner>
    FieldBuilder<Member> Field( const char* name, Member Owner::*member )
    {
        return FieldAs<Member>( name, member );
    }

    /// A member that is described as another type of the same layout, for example an enumeration as its number.
    template<class As, class Member, class Owner>
    FieldBuilder<Member> FieldAs( const char* name, Member Owner::*member )
    {
        static_assert( sizeof( As ) == sizeof( Member ) );
        using Traits = FieldTraits<As>;
        return FieldBuilder<Member>(
            m_type.AddField( name, &m_type.GetRegistry().EditType<typename Traits::Value>(),
                OffsetOf( member ), Traits::cPointerKind ) );
    }

    /// The reflected base: its fields belong to this type too.
    template<class B>
    TypeBuilder& Base()
    {
        m_type.SetBaseType( m_type.GetRegistry().EditType<B>(),
            []( void* object ) -> void* { return static_cast<B*>( static_cast<T*>( object ) ); } );
        return *this;
    }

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

    Type& GetType() { return m_type; }

private:
    template<auto value>
    void AddEnumerator()
    {
        if constexpr ( constexpr UtfStringView cName = Detail::EnumeratorName<value>(); !cName.empty() )
            m_type.EditEnumInfo().AddValue( cName, std::int64_t( value ) );
    }

    template<class Member, class Owner>
    static std::int64_t OffsetOf( Member Owner::*member )
    {
        T* const object = reinterpret_cast<T*>( std::uintptr_t( 1 ) << 20 ); // any aligned address does
        return reinterpret_cast<char*>( &( object->*member ) ) - reinterpret_cast<char*>( object );
    }

    Type& m_type;
};

/// The accessor of a container type; null for all other types. ContainerTypes.h has the containers'.
template<class T>
struct AccessorOf
{
    static std::unique_ptr<ContainerAccessor> Create( TypeRegistry& ) { return nullptr; }
};

/// Whether a type's Describe runs when its description is made, without being filed: so it is for pairs.
template<class T>
inline constexpr bool cDescribedWhenMade = false;

/// Lets a type describe itself.
template<class T>
void DescribeType( Type& type )
{
    TypeBuilder<T> builder( type );
    if constexpr ( requires { T::Describe( builder ); } )
        T::Describe( builder );
    else
        Describe( builder );
}

/// The description of a type as far as the type itself tells; for most everything but fields and base.
template<class T>
std::unique_ptr<Type> CreateType( TypeRegistry& registry )
{
    constexpr TypeHash cHash = GetTypeHash<T>();
    constexpr bool cIsText = cHash == ToTypeHash( "String" ) || cHash == ToTypeHash( "NarrowString" ) ||
                             cHash == ToTypeHash( "IdString" );
    auto type = std::make_unique<Type>(
        registry, GetTypeName<T>(), cHash, sizeof( T ), alignof( T ), OperationsOf<T>::Get() );
    if constexpr ( std::is_class_v<T> && !cIsText )
        type->AddFlags( TF_STRUCT );
    if constexpr ( std::is_base_of_v<SelfAwareType, T> )
        type->AddFlags( TF_SELF_AWARE );
    if constexpr ( std::is_enum_v<T> )
        type->EditEnumInfo().m_underlyingType = registry.GetType<std::underlying_type_t<T>>();
    type->SetAccessor( AccessorOf<T>::Create( registry ) );
    if constexpr ( cDescribedWhenMade<T> )
        DescribeType<T>( *type );
    return type;
}

/// Makes the description of a type complete. Done twice, its fields are reported.
template<class T>
void RegisterType( TypeRegistry& registry )
{
    Type& type = registry.EditType<T>();
    registry.FinishTypeRegistration( type );
    if constexpr ( !cDescribedWhenMade<T> )
        DescribeType<T>( type );
    registry.FinishTypeRegistration( type );
}

/// Files the types of a module for registration; its result keeps a static object alive that calls it.
template<class... Types>
bool FileTypes()
{
    ( GetTypeRegistrar().registerType( GetTypeHash<Types>(), &RegisterType<Types> ), ... );
    return true;
}

template<class T>
Type& TypeRegistry::EditType()
{
    if ( Type* present = Find( GetTypeHash<T>() ) )
        return *present;
    return AddType( CreateType<T>( *this ) );
}

template<class T>
const Type* TypeRegistry::GetType()
{
    return &EditType<T>();
}

} // namespace Vorl
