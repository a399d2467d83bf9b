#pragma once

#include <vorl/animation/SkeletonAnimablePose.h>
#include <vorl/base/Variant.h>
#include <vorl/reflection/TypeName.h>

namespace Vorl
{

template<class T>
class TypeBuilder;

/// The value of a parameter or a wire. Nothing is ever converted; texts and poses cannot be stored.
struct AnimationDataValueHolder
{
    static constexpr const char* cKinds[] = { "bool", "int", "float", "text", "vector", "pose" };

    Variant<bool, int, float, UtfString, Math::Vector3, PoseHandle> value = false;

    const char* GetKind() const { return cKinds[value.index() - 1]; }

    static void Describe( TypeBuilder<AnimationDataValueHolder>& type );
};

using EvalValue = Optional<AnimationDataValueHolder>;

template<class T>
EvalValue MakeEvalValue( T value )
{
    return AnimationDataValueHolder{ std::move( value ) };
}

/// Null when there is no value, or one of another kind.
template<class T>
T* GetIf( EvalValue& value )
{
    return value ? std::get_if<T>( &value->value ) : nullptr;
}

} // namespace Vorl
