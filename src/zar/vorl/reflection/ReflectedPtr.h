#pragma once

#include <memory>

#include <vorl/memory/UniquePtr.h>
#include <vorl/reflection/SelfAwareType.h>

/// Objects whose type is known only at run time: made, copied and ended as their Type says.
namespace Vorl
{

class Type;

/// Ends an object as its type says, and returns its memory to the process-wide core.
struct ReflectedDeleter
{
    const Type* type = nullptr;

    void operator()( void* object ) const;
};

/// Owns a heap object of a reflected type. For pointers that know the class, hand on what `release` gives:
/// see Holding::own.
using ReflectedPtr = std::unique_ptr<void, ReflectedDeleter>;

/// A new object with the type's default value.
ReflectedPtr CreateObject( const Type& type );

/// A new object that copies another of the type. A null source is reported and gives null.
ReflectedPtr CloneObject( const Type& type, const void* src );

/// Replaces a value by a copy of another of the type. A null pointer is reported and changes nothing.
void CopyInto( void* dst, const Type& type, const void* src );

/// Replaces a value by another of the type, which is moved.
void MoveInto( void* dst, const Type& type, void* src );

/// A copy of an object as its own class. A null pointer, an unregistered class and one that passes for its
/// base are reported and give null.
SelfAwareType* CloneSelfAware( const SelfAwareType* src );

/// A copy of what a smart pointer to a base owns, for the copy constructors of classes with such members.
template<class Pointer>
UniquePtr<typename Pointer::element_type> CloneUnique( const Pointer& src )
{
    using T = typename Pointer::element_type;
    return UniquePtr<T>( dynamic_cast<T*>( CloneSelfAware( ToSelfAware( src.get() ) ) ) );
}

} // namespace Vorl
