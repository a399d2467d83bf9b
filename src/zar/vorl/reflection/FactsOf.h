#pragma once

#include <vorl/reflection/TypeOperationsOf.h>

/// Gathers the TypeFacts of a type while compiling: `cFactsOf<T>`. Its address tells one C++ type from another.
namespace Vorl
{

/// What a container's accessor needs to know; null for all other types. ContainerTypes.h has the containers'.
template<class T>
inline constexpr const ContainerFacts* cContainerFactsOf = nullptr;

/// Whether a type's Describe runs when its description is made, without being filed: so it is for templates
/// such as pairs, which belong to no module.
template<class T>
inline constexpr bool cDescribedWhenMade = false;

/// Lets a type describe itself.
template<class T>
void DescribeType( Type& type )
{
    static_assert( !std::is_base_of_v<SelfAwareType, T> || std::is_abstract_v<T> || AnswersForItself<T>,
        "this class would be saved as its base: derive it as `class C : public SelfAware<C, Base>`" );
    TypeBuilder<T> builder( type );
    if constexpr ( requires { T::Describe( builder ); } )
        T::Describe( builder );
    else
        Describe( builder );
}

template<class T>
consteval TypeFacts GatherFacts();

template<class T>
inline constexpr TypeFacts cFactsOf = GatherFacts<T>();

template<class T>
consteval TypeFacts GatherFacts()
{
    static_assert(
        requires { sizeof( T ); }, "a field's class is only declared: include its header, or leave the "
                                   "member out with type.RestIsRunTime()" );
    TypeFacts facts{ GetTypeName<T>(), GetTypeHash<T>(), &typeid( T ), sizeof( T ), alignof( T ),
        std::is_class_v<T>, OperationsOf<T>::Get() };
    facts.container = cContainerFactsOf<T>;
    if constexpr ( std::is_enum_v<T> )
        facts.underlying = &cFactsOf<std::underlying_type_t<T>>;
    if constexpr ( cDescribedWhenMade<T> )
        facts.describeWhenMade = &DescribeType<T>;
    return facts;
}

} // namespace Vorl
