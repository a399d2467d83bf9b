#pragma once

#include <vorl/base/StringHash.h>
#include <vorl/base/Variant.h>

namespace Vorl
{

class Type;

/// A value somewhere in memory and its type: what scripts and editors hold of a reflected object. It owns
/// nothing. PodText.h of the serialization module turns plain values into text and back.
struct TypeInstance
{
    const Type* type = nullptr;
    void* value = nullptr;

    /// A field by its name, also one of a base; empty when there is none. Behind a pointer it is the object
    /// pointed to, whose value is null for a null pointer.
    Optional<TypeInstance> GetField( UtfStringView name ) const;

    /// The object as its own class: one known by its base finds it through SelfAwareType.
    TypeInstance GetWhole() const;
};

} // namespace Vorl
