#pragma once

#include <typeinfo>

#include <vorl/reflection/SelfAwareType.h>

namespace Vorl
{

class Type;
struct ContainerFacts;

/// What can be done with values of a type that is known only at run time. The functions are made by
/// TypeOperationsOf.h from the type itself; those that a type does not allow report so and end the run.
struct TypeOperations
{
    void ( *construct )( void* object );
    void ( *copyConstruct )( void* object, const void* source );
    void ( *moveConstruct )( void* object, void* source );
    void ( *destroy )( void* object );

    /// The way from an object to its SelfAwareType part and back; null for other types.
    SelfAwareType* ( *toSelfAware )( void* object );
    void* ( *fromSelfAware )( SelfAwareType* object );

    bool copyable;
    bool polymorphic;   ///< its objects begin with a pointer to a table of virtual functions
    bool constructible; ///< without arguments
    bool movable;
};

/// Adds the fields of a type, and all else that it says of itself, to its description.
using Describer = void ( * )( Type& type );

/// What the compiler knows of a type. It is constant data, one record for each C++ type (see
/// FactsOf.h), from which the registry makes the description: the code for that exists only once.
struct TypeFacts
{
    const char* name;
    TypeHash hash;
    const std::type_info* info;
    std::size_t size;
    std::size_t alignment;
    bool isClass;
    TypeOperations operations;
    const TypeFacts* underlying = nullptr;     ///< of an enumeration
    const ContainerFacts* container = nullptr; ///< of a container
    Describer describeWhenMade = nullptr;      ///< of a type that need not be filed
};

} // namespace Vorl
