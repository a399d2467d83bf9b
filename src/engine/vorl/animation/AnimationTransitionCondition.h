#pragma once

#include <functional>

#include <vorl/memory/UniquePtr.h>
#include <vorl/reflection/SelfAwareType.h>

namespace Vorl
{

template<class T>
class TypeBuilder;
class AnimationGraph;
struct AnimationRuntimeState;

/// Answers a question about the running state. The kinds that files name are in the source file.
class AnimationTransitionCondition : public SelfAware<AnimationTransitionCondition>
{
public:
    virtual bool Evaluate( const AnimationRuntimeState* state ) const = 0;

    /// Tells the condition, and all in it, what graph they are part of. It reports what it asks for in vain.
    virtual void LinkTo( AnimationGraph& ) const {}

    static void Describe( TypeBuilder<AnimationTransitionCondition>& ) {}
};

using ConditionHolder = UniquePtr<AnimationTransitionCondition>;

/// A condition that code gives; it cannot be stored.
class AnimationGenericTransitionCondition
    : public SelfAware<AnimationGenericTransitionCondition, AnimationTransitionCondition>
{
public:
    std::function<bool( const AnimationRuntimeState* )> function;

    bool Evaluate( const AnimationRuntimeState* state ) const override
    {
        return function && function( state );
    }
};

} // namespace Vorl
