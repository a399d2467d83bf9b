#pragma once

#include <vorl/base/Deque.h>
#include <vorl/base/Map.h>
#include <vorl/base/SmallVector.h>
#include <vorl/base/UnorderedMap.h>
#include <vorl/reflection/ContainerOperations.h>

/// Makes the engine's containers and pairs reflected types: their names, joined from those of their elements
/// ("Map_StringGuiDef2"), their copying and the way to their elements. A file that describes a field of such
/// a type includes this.
namespace Vorl
{

/// What reflection needs to know of a container; one line below for each kind.
template<class Container>
struct ContainerTraits;

namespace Detail
{

inline constexpr char cFitsListed[] = "( m_valPtrType == PT_VALUE && type == m_valType ) || "
                                      "( m_valPtrType != PT_VALUE && type->HasBase( m_valType ) )";
inline constexpr char cFitsVector[] = "( m_valPtrType == PT_VALUE && valueType == m_valType ) || "
                                      "( m_valPtrType != PT_VALUE && valueType->HasBase( m_valType ) )";
inline constexpr char cIsAdded[] = "type == m_valType";
inline constexpr char cIsInserted[] = "valueType == m_valType";

inline constexpr AccessorTexts cVector{ cFitsVector, "", "index < (int)vec->size()" };
inline constexpr AccessorTexts cSmallVector{ cIsInserted, "", "index < vec->size()" };
inline constexpr AccessorTexts cList{ cFitsListed, "", "index < vec->size()" };
inline constexpr AccessorTexts cDeque{ cFitsListed, "", "index < ( int )vec->size()" };
inline constexpr AccessorTexts cMap{ cIsAdded, cIsInserted, "( int )map->size() > index" };
inline constexpr AccessorTexts cSet{ cIsAdded, cIsInserted, "( int )set->size() > index" };
inline constexpr AccessorTexts cUnorderedSet{ cIsAdded, cIsInserted, "index < vec->size()" };

/// A number as text.
template<std::size_t N>
constexpr auto NumberText()
{
    constexpr FixedText<1> cDigit{ UtfStringView( &"0123456789"[N % 10], 1 ) };
    if constexpr ( N < 10 )
        return cDigit;
    else
        return NumberText<N / 10>() + cDigit;
}

template<FixedText kind, class ItsOperations, class... Parts>
struct Composite
{
    using Operations = ItsOperations;
    using Copyable = std::conjunction<IsCopyable<Parts>...>;
    static constexpr auto cName = ( kind + ... + TypeNameOf<Parts>::value );
};

template<FixedText kind, class Container, class Element, const AccessorTexts& texts>
using Sequence = Composite<kind, ContainerOperations<Container, Element, texts>, Element>;

template<FixedText kind, class Container, class Key, const AccessorTexts& texts>
using Set = Composite<kind, ContainerOperations<Container, Key, texts>, Key>;

template<FixedText kind, class Container, class Key, class Value>
using MapOf = Composite<kind, ContainerOperations<Container, MapEntry<Key, Value>, cMap>, Key, Value>;

} // namespace Detail

template<class T>
struct ContainerTraits<Vector<T>> : Detail::Sequence<"Vector_", Vector<T>, T, Detail::cVector>
{
};

template<class T, std::size_t N>
struct ContainerTraits<SmallVector<T, N>>
    : Detail::Sequence<FixedText{ "SmallVector_" } + Detail::NumberText<N>(), SmallVector<T, N>, T,
          Detail::cSmallVector>
{
};

template<class T>
struct ContainerTraits<List<T>> : Detail::Sequence<"List_", List<T>, T, Detail::cList>
{
};

template<class T>
struct ContainerTraits<Deque<T>> : Detail::Sequence<"Deque_", Deque<T>, T, Detail::cDeque>
{
};

template<class T>
struct ContainerTraits<FlatSet<T>> : Detail::Set<"FlatSet_", FlatSet<T>, T, Detail::cSet>
{
};

template<class T>
struct ContainerTraits<UnorderedSet<T>>
    : Detail::Set<"UnorderedSet_", UnorderedSet<T>, T, Detail::cUnorderedSet>
{
};

template<class Key, class Value>
struct ContainerTraits<Map<Key, Value>> : Detail::MapOf<"Map_", Map<Key, Value>, Key, Value>
{
};

template<class Key, class Value>
struct ContainerTraits<FlatMap<Key, Value>> : Detail::MapOf<"FlatMap_", FlatMap<Key, Value>, Key, Value>
{
};

template<class Key, class Value>
struct ContainerTraits<UnorderedMap<Key, Value>>
    : Detail::MapOf<"UnorderedMap_", UnorderedMap<Key, Value>, Key, Value>
{
};

template<class... Types>
struct ContainerTraits<Variant<Types...>>
    : Detail::Composite<"Variant_", VariantOperations<Types...>, Types...>
{
};

template<class T>
concept ReflectedContainer = requires
{
    typename ContainerTraits<T>::Operations;
};

template<ReflectedContainer T>
struct TypeNameOf<T>
{
    static constexpr auto value = ContainerTraits<T>::cName;
};

template<ReflectedContainer T>
struct IsCopyable<T> : ContainerTraits<T>::Copyable
{
};

namespace Detail
{

template<class T>
inline constexpr ContainerFacts cContainerFacts = ContainerTraits<T>::Operations::Get();

} // namespace Detail

template<ReflectedContainer T>
inline constexpr const ContainerFacts* cContainerFactsOf<T> = &Detail::cContainerFacts<T>;

template<class... Types>
inline constexpr bool cMadeWithFirstType<Variant<Types...>> = true;

// Pairs. A map's entry has another name than a pair that stands alone.

template<class Key, class Value>
struct TypeNameOf<MapEntry<Key, Value>>
{
    static constexpr auto value =
        FixedText{ "Pair_" } + TypeNameOf<Key>::value + FixedText{ "_" } + TypeNameOf<Value>::value;
};

template<class First, class Second>
struct TypeNameOf<std::pair<First, Second>>
{
    static constexpr auto value = FixedText{ "Pair_" } + TypeNameOf<First>::value + TypeNameOf<Second>::value;
};

template<class First, class Second>
struct IsCopyable<MapEntry<First, Second>> : std::conjunction<IsCopyable<First>, IsCopyable<Second>>
{
};

template<class First, class Second>
struct IsCopyable<std::pair<First, Second>> : std::conjunction<IsCopyable<First>, IsCopyable<Second>>
{
};

template<class First, class Second>
void Describe( TypeBuilder<std::pair<First, Second>>& type )
{
    type.Field( "first", &std::pair<First, Second>::first );
    type.Field( "second", &std::pair<First, Second>::second );
}

template<class First, class Second>
inline constexpr bool cDescribedWhenMade<MapEntry<First, Second>> = true;

template<class First, class Second>
inline constexpr bool cDescribedWhenMade<std::pair<First, Second>> = true;

} // namespace Vorl
