#include <vorl/animation/AnimationGraph.h>

#include <vorl/animation/RefuseEmptyEntries.h>
#include <vorl/reflection/ContainerTypes.h>
#include <vorl/resource/TextResourcePlugin.h>

namespace Vorl
{

const AnimationGraphLayer* AnimationGraph::FindLayer( UtfStringView name ) const
{
    for ( const auto& layer : layers )
        if ( layer->name == name )
            return layer.get();
    return nullptr;
}

const AnimationGraph::ParamDecl* AnimationGraph::FindParamDecl( StringHash name ) const
{
    for ( const auto& declaration : paramDecls )
        if ( declaration->paramName.GetStringHash() == name )
            return declaration.get();
    return nullptr;
}

void AnimationGraph::Link()
{
    animationNames.clear();
    markerNames.clear();
    for ( const auto& layer : layers )
        layer->LinkTo( *this );
    for ( const auto& declaration : paramDecls )
        declaration->LinkTo( *this );
}

static bool SerializeLayer( SerializationArchive& archive, AnimationGraphLayer& layer )
{
    archive.Serialize( "name", layer.name );
    archive.Serialize( "blend_type", layer.blendType );
    archive.Serialize( "bone_group", layer.boneGroup );
    archive.Serialize( "emit_marker_events", layer.emitMarkerEvents );
    return AnimationStateMachineNode::Serialize( archive, layer );
}

static bool SerializeGraph( SerializationArchive& archive, AnimationGraph& graph )
{
    UtfString name = graph.GetName();
    if ( archive.Serialize( "name", name ) && archive.IsLoading() )
        graph.SetName( name );
    SerializeFullList( archive, graph.layers, "layer_vec" );
    SerializeFullList( archive, graph.paramDecls, "param_decl" );
    if ( archive.IsLoading() )
        graph.Link();
    return true;
}

static void Describe( TypeBuilder<AnimationLayerBlendType>& type )
{
    type.ValuesUpTo<ALBT_HALFBLEND>();
}

void AnimationGraphLayer::Describe( TypeBuilder<AnimationGraphLayer>& type )
{
    type.Base<AnimationStateMachineNode>().Serializer<&SerializeLayer>();
    type.Field( "name", &AnimationGraphLayer::name );
    type.Field( "bone_group", &AnimationGraphLayer::boneGroup );
    type.FieldAs<int>( "blend_type", &AnimationGraphLayer::blendType )
        .Attribute<EnumAttribute>( Vector<EnumEntry>{ { "Add", 1 }, { "Override", 0 }, { "HalfBlend", 2 } } );
}

void AnimationGraph::Describe( TypeBuilder<AnimationGraph>& type )
{
    type.Base<AnimationStateMachineNode>().Serializer<&SerializeGraph>();
    type.Field( "param_decl_vec", &AnimationGraph::paramDecls );
}

namespace
{

struct AnimationGraphPlugin final : TextResourcePlugin<AnimationGraph>
{
    AnimationGraphPlugin()
        : TextResourcePlugin( { "animation_graph" } )
    {
    }

    void Unload( AnimationGraph& graph ) override
    {
        graph.layers.clear();
        graph.paramDecls.clear();
    }
};

} // namespace

static const bool s_filed = FileTypes<AnimationLayerBlendType, AnimationGraphLayer, AnimationGraph>() &&
                            FileResourcePlugin<AnimationGraphPlugin>();

} // namespace Vorl
