#pragma once

#include <vorl/base/Variant.h>
#include <vorl/reflection/ContainerAccessor.h>
#include <vorl/reflection/TypeBuilder.h>

/// The functions behind the accessors of the engine's containers: those for containers that keep elements in the
/// order they came, for sets and maps, for variants. ContainerTypes.h says which container gets which.
///
/// They are compiled for each element type in each file that names it, so they are few and small; all that they
/// can share stands in ContainerAccessor.
namespace Vorl
{

/// An entry of a map, laid out like the pairs that the maps keep. Its fields are "key" and "value".
template<class Key, class Value>
struct MapEntry
{
    Key key{};
    Value value{};

    static void Describe( TypeBuilder<MapEntry>& type )
    {
        type.Field( "key", &MapEntry::key ).Flags( FF_NEEDED );
        type.Field( "value", &MapEntry::value );
    }
};

/// Sequences, sets and maps. A new element of the latter two stands alone until Insert moves it in.
template<class Container, class Element, const AccessorTexts& texts>
struct ContainerOperations
{
    static_assert( sizeof( Element ) == sizeof( typename Container::value_type ) );
    static constexpr bool cIsKeyed = requires { typename Container::key_type; };
    static constexpr bool cIsMap = requires { typename Container::mapped_type; };
    static constexpr bool cIsHashed = requires { typename Container::hasher; };
    static constexpr bool cIsArray = requires( Container & elements ) { elements.data(); };

    static int GetSize( const void* container )
    {
        return int( static_cast<const Container*>( container )->size() );
    }

    static void Visit( void* container, const ElementVisitor& visitor )
    {
        Container& elements = *static_cast<Container*>( container );
        if constexpr ( cIsArray ) // pointers take less time to compile than iterators
            for ( Element *element = elements.data(), *end = element + elements.size(); element != end; )
                visitor( element++ );
        else
            for ( auto& element : elements )
                visitor( const_cast<void*>( static_cast<const void*>( &element ) ) );
    }

    static void* Add( [[maybe_unused]] void* container, int )
    {
        if constexpr ( cIsKeyed )
            return new Element();
        else
            return &static_cast<Container*>( container )->emplace_back();
    }

    static void Insert( void* container, void* element )
    {
        Container& elements = *static_cast<Container*>( container );
        Element& added = *static_cast<Element*>( element );
        if constexpr ( cIsMap )
        {
            // Constructed anew, not assigned: assigning would be compiled for this alone.
            using Value = typename Container::mapped_type;
            Value& value = elements.emplace( std::move( added.key ), Value() ).first->second;
            value.~Value();
            ::new ( &value ) Value( std::move( added.value ) );
        }
        else
            elements.insert( std::move( added ) );
        delete &added;
    }

    static void Remove( void* container, int index )
    {
        Container& elements = *static_cast<Container*>( container );
        elements.erase( std::next( elements.begin(), index ) );
    }

    static void Clear( void* container ) { static_cast<Container*>( container )->clear(); }

    static constexpr const TypeFacts* cValueTypes[] = { &cFactsOf<typename FieldTraits<Element>::Value> };

    static consteval ContainerFacts Get()
    {
        ContainerFacts facts{
            cValueTypes, &FieldTraits<Element>::cHolding, &texts, &GetSize, &Visit, &Add, &Clear };
        if constexpr ( cIsKeyed )
            facts.insert = &Insert;
        if constexpr ( cIsHashed )
            facts.remove = &Remove;
        facts.isUnordered = cIsMap && cIsHashed;
        return facts;
    }
};

template<class... Types>
struct VariantOperations
{
    using Container = Variant<Types...>;

    static int GetValueType( const void* container )
    {
        return int( static_cast<const Container*>( container )->index() ) - 1;
    }

    static int GetSize( const void* container ) { return GetValueType( container ) >= 0; }

    static void Visit( void* container, const ElementVisitor& visitor )
    {
        void* held = nullptr;
        ( ( held = held ? held : std::get_if<Types>( static_cast<Container*>( container ) ) ), ... );
        visitor( held );
    }

    template<class T>
    static void* Hold( void* container )
    {
        return &static_cast<Container*>( container )->template emplace<T>();
    }

    static void* Add( void* container, int valueType )
    {
        static constexpr void* ( *cHold[] )( void* ) = { &Hold<Types>... };
        return cHold[valueType]( container );
    }

    static void Clear( void* container ) { static_cast<Container*>( container )->template emplace<0>(); }

    static constexpr const TypeFacts* cValueTypes[] = { &cFactsOf<Types>... };
    static constexpr AccessorTexts cTexts{ "idx", "", "idx" };

    static consteval ContainerFacts Get()
    {
        return { cValueTypes, &cInPlace, &cTexts, &GetSize, &Visit, &Add, &Clear, nullptr, &GetValueType };
    }
};

} // namespace Vorl
