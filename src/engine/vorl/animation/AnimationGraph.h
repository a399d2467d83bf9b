#pragma once

#include <vorl/animation/AnimationDataValueHolder.h>
#include <vorl/animation/AnimationStateMachineNode.h>
#include <vorl/resource/Resource.h>

namespace Vorl
{

enum AnimationLayerBlendType : int
{
    ALBT_OVERRIDE,
    ALBT_ADD,
    ALBT_HALFBLEND
};

/// A state machine whose pose is put onto that of the layers before it.
class AnimationGraphLayer : public SelfAware<AnimationGraphLayer, AnimationStateMachineNode>
{
public:
    UtfString boneGroup; ///< the layer concerns this bone and all below it; all bones if empty
    UtfString name;
    AnimationLayerBlendType blendType = ALBT_OVERRIDE;
    bool emitMarkerEvents = true;

    const UtfString& GetName() const override { return name; }

    static void Describe( TypeBuilder<AnimationGraphLayer>& type );
};

/// How a kind of character moves: layers of states, steered by parameters. It is known by the name of its
/// ".animation_graph" file, and run by an AnimationRuntimeGraph for each entity.
class AnimationGraph : public SelfAware<AnimationGraph, AnimationStateMachineNode, Resource>
{
public:
    /// Names a parameter, and gives its value while nobody supplies one. The kinds are in ParamDecl.cpp.
    struct ParamDecl : SelfAware<ParamDecl>
    {
        IdString paramName;
        int dataType = 0;
        bool isConst = false;

        virtual AnimationDataValueHolder MakeValue( AnimationRuntimeLayer& layer ) const = 0;

        virtual void LinkTo( AnimationGraph& ) const {}

        /// Reports an entity's value, by its index in ValueVariant, that is of another kind than declared.
        void CheckKind( std::size_t kind, const AnimationRuntimeLayer& layer ) const;

        /// Reports the first fault of this parameter.
        void ReportFault( const AnimationRuntimeLayer& layer, UtfStringView fault ) const;

        static void Describe( TypeBuilder<ParamDecl>& type );

    private:
        GraphFault m_fault;
    };

    Vector<UniquePtr<ParamDecl>> paramDecls;
    Vector<UniquePtr<AnimationGraphLayer>> layers;
    Vector<IdString> animationNames; ///< of all that its nodes play; kept by Link
    Vector<UtfString> markerNames;   ///< that its conditions wait for; kept by Link

    explicit AnimationGraph( UtfStringView name = {} )
        : SelfAware( name )
    {
    }

    const UtfString& GetName() const override { return Resource::GetName(); }

    /// The first of that name, or null.
    const AnimationGraphLayer* FindLayer( UtfStringView name ) const;
    const ParamDecl* FindParamDecl( StringHash name ) const;

    AnimationRuntimeState* CreateRuntimeState( AnimationRuntimeLayer& ) const override { return nullptr; }

    /// Reading does that; code that builds a graph calls it last.
    void Link();

    static void Describe( TypeBuilder<AnimationGraph>& type );
};

} // namespace Vorl
