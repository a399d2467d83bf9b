#pragma once

#include <algorithm>
#include <array>
#include <iterator>

#include <vorl/base/Variant.h>
#include <vorl/memory/UniquePtr.h>
#include <vorl/reflection/ContainerAccessor.h>
#include <vorl/reflection/TypeBuilder.h>

/// The accessors of the engine's containers: one for those that keep elements in the order they came, one
/// for sets and maps, one for variants. ContainerTypes.h says which container gets which.
namespace Vorl
{

/// What an accessor reports as failed.
struct AccessorTexts
{
    const char* addedType;
    const char* insertedType;
    const char* index;
};

/// An entry of a map, laid out like the pairs that the maps keep. Its fields are "key" and "value".
template<class Key, class Value>
struct MapEntry
{
    Key key{};
    Value value{};

    static void Describe( TypeBuilder<MapEntry>& type )
    {
        type.Field( "key", &MapEntry::key );
        type.Field( "value", &MapEntry::value );
    }
};

/// Vector, SmallVector, Deque and List.
template<class Container, const AccessorTexts& texts>
class SequenceAccessor : public ContainerAccessor
{
    using Traits = FieldTraits<typename Container::value_type>;

public:
    explicit SequenceAccessor( TypeRegistry& registry )
        : ContainerAccessor( registry.GetType<typename Traits::Value>(), Traits::cPointerKind )
    {
    }

    int GetSize( const void* container ) const override
    {
        return int( static_cast<const Container*>( container )->size() );
    }

    void* GetElement( void* container, int index ) const override
    {
        RequireIndex( index, GetSize( container ), texts.index );
        return &*std::next( static_cast<Container*>( container )->begin(), index );
    }

    void ForEachElement( void* container, const ElementVisitor& visitor ) const override
    {
        for ( auto& element : *static_cast<Container*>( container ) )
            visitor( &element );
    }

    void* AddElement( void* container, const Type* valueType ) const override
    {
        CheckElementType( valueType, texts.addedType );
        return &static_cast<Container*>( container )->emplace_back();
    }

    void InsertElement( void*, void*, const Type* ) const override {}

    void RemoveElement( void* container, int index ) const override
    {
        Container& elements = *static_cast<Container*>( container );
        if ( CheckIndex( index, GetSize( container ), texts.index ) )
            elements.erase( std::next( elements.begin(), index ) );
    }

    void Clear( void* container ) const override { static_cast<Container*>( container )->clear(); }
};

/// Maps and sets. A new element stands alone until InsertElement moves it in; an entry whose key is there
/// already replaces the value.
template<class Container, class Element, const AccessorTexts& texts>
class KeyedAccessor : public ContainerAccessor
{
    using Traits = FieldTraits<Element>;
    static constexpr bool cIsMap = requires { typename Container::mapped_type; };
    static_assert( sizeof( Element ) == sizeof( typename Container::value_type ) );

public:
    explicit KeyedAccessor( TypeRegistry& registry )
        : ContainerAccessor( registry.GetType<typename Traits::Value>(), Traits::cPointerKind )
    {
    }

    int GetSize( const void* container ) const override
    {
        return int( static_cast<const Container*>( container )->size() );
    }

    void* GetElement( void* container, int index ) const override
    {
        RequireIndex( index, GetSize( container ), texts.index );
        return Address( *std::next( static_cast<Container*>( container )->begin(), index ) );
    }

    void ForEachElement( void* container, const ElementVisitor& visitor ) const override
    {
        for ( auto&& element : *static_cast<Container*>( container ) )
            visitor( Address( element ) );
    }

    void* AddElement( void*, const Type* valueType ) const override
    {
        CheckElementType( valueType, texts.addedType );
        return AllocateAndConstruct<Element>( GetDefaultAllocatorCore() );
    }

    void InsertElement( void* container, void* element, const Type* valueType ) const override
    {
        CheckElementType( valueType, texts.insertedType );
        const UniquePtr<Element> owned( static_cast<Element*>( element ) );
        Container& elements = *static_cast<Container*>( container );
        if constexpr ( cIsMap )
            elements.insert_or_assign( std::move( owned->key ), std::move( owned->value ) );
        else
            elements.insert( std::move( *owned ) );
    }

    void RemoveElement( void* container, int index ) const override
    {
        Container& elements = *static_cast<Container*>( container );
        if ( CheckIndex( index, GetSize( container ), texts.index ) )
            elements.erase( std::next( elements.begin(), index ) );
    }

    void Clear( void* container ) const override { static_cast<Container*>( container )->clear(); }

    bool IsUnordered() const override
    {
        return cIsMap && requires( const Container& elements )
        {
            elements.hash_function();
        };
    }

private:
    template<class Stored>
    static void* Address( Stored& element )
    {
        return const_cast<void*>( static_cast<const void*>( std::addressof( element ) ) );
    }
};

/// A variant is a container of the one value that it holds, or of none.
template<class... Types>
class VariantAccessor : public ContainerAccessor
{
    using Container = Variant<Types...>;

public:
    explicit VariantAccessor( TypeRegistry& registry )
        : ContainerAccessor( nullptr, PT_VALUE )
        , m_types{ registry.GetType<Types>()... }
    {
    }

    int GetSize( const void* container ) const override { return Get( container ).index() ? 1 : 0; }

    void* GetElement( void* container, int index ) const override
    {
        RequireIndex( index, GetSize( container ), "idx" );
        return std::visit( []( auto& held ) -> void* { return &held; }, Get( container ) );
    }

    void ForEachElement( void* container, const ElementVisitor& visitor ) const override
    {
        if ( GetSize( container ) )
            visitor( GetElement( container, 0 ) );
    }

    /// Holds a new value of the type from now on.
    void* AddElement( void* container, const Type* valueType ) const override
    {
        static constexpr void ( *cHold[] )( Container& ) = { &Hold<Types>... };
        auto type = std::find( m_types.begin(), m_types.end(), valueType );
        if ( type == m_types.end() )
        {
            CheckIndex( -1, 0, "idx" );
            type = m_types.begin();
        }
        cHold[type - m_types.begin()]( Get( container ) );
        return GetElement( container, 0 );
    }

    void InsertElement( void*, void*, const Type* ) const override {}

    void RemoveElement( void* container, int index ) const override
    {
        if ( CheckIndex( index, GetSize( container ), "idx" ) )
            Clear( container );
    }

    void Clear( void* container ) const override { Get( container ) = {}; }

    const Type* GetValueType( const void* container ) const override
    {
        const std::size_t index = Get( container ).index();
        return index ? m_types[index - 1] : nullptr;
    }

    void ForEachValueType( const std::function<void( const Type* )>& visitor ) const override
    {
        for ( const Type* type : m_types )
            visitor( type );
    }

    bool IsVariant() const override { return true; }

private:
    static Container& Get( void* container ) { return *static_cast<Container*>( container ); }

    static const Container& Get( const void* container )
    {
        return *static_cast<const Container*>( container );
    }

    template<class T>
    static void Hold( Container& container )
    {
        container.template emplace<T>();
    }

    std::array<const Type*, sizeof...( Types )> m_types;
};

} // namespace Vorl
