#pragma once

#include <vorl/animation/AnimationGraphInstanceDesc.h>
#include <vorl/base/IdString.h>
#include <vorl/memory/SharedPtr.h>

namespace Vorl
{

class AnimationRuntimeGraph;

struct AnimationGraphDesc
{
    AnimationGraphInstanceDesc instance_desc;
    IdString animation_graph_name; ///< without one, the graph is made from the entity's AnimationDesc
    IdString group_name;

    static void Describe( TypeBuilder<AnimationGraphDesc>& type );
};

/// Has an entity's skeleton moved by a graph. What is stored or copied is where the running graph stands.
///
///     world.AddComponent( ent, AnimationGraphComponent( "reed" ) );
struct AnimationGraphComponent
{
    AnimationGraphDesc desc;
    SharedPtr<const AnimationRuntimeGraph> running; ///< set by the SkeletonSystem

    explicit AnimationGraphComponent( IdString graph = {} ) { desc.animation_graph_name = graph; }

    AnimationGraphComponent( const AnimationGraphComponent& other ) { other.Pack( desc ); }

    AnimationGraphComponent( AnimationGraphComponent&& ) = default;
    AnimationGraphComponent& operator=( AnimationGraphComponent&& ) = default;

    void Unpack( const AnimationGraphDesc& description );
    void Pack( AnimationGraphDesc& description ) const;

    static void Describe( TypeBuilder<AnimationGraphComponent>& type );
};

/// Holds the running graph. It is never stored.
struct InternalAnimationGraphComponent
{
    SharedPtr<AnimationRuntimeGraph> running;

    static void Describe( TypeBuilder<InternalAnimationGraphComponent>& type );
};

} // namespace Vorl
