#include <vorl/animation/AnimationGraphInstanceDesc.h>

#include <vorl/reflection/ContainerTypes.h>

namespace Vorl
{

using LayerDesc = AnimationGraphLayerInstanceDesc;

void LayerDesc::BlendTreeDataKey::Describe( TypeBuilder<BlendTreeDataKey>& type )
{
    type.Field( "id", &BlendTreeDataKey::id );
    type.Field( "type_hash", &BlendTreeDataKey::type_hash );
}

void LayerDesc::DataHolder::Describe( TypeBuilder<DataHolder>& type )
{
    type.Field( "data1", &DataHolder::data1 );
    type.Field( "data2", &DataHolder::data2 );
    type.Field( "size", &DataHolder::size );
}

void LayerDesc::Describe( TypeBuilder<LayerDesc>& type )
{
    type.Field( "layer_name", &LayerDesc::layer_name );
    type.Field( "state_path", &LayerDesc::state_path );
    type.Field( "time", &LayerDesc::time );
    type.Field( "blend_tree_data_map", &LayerDesc::blend_tree_data_map );
    type.Field( "marker_names", &LayerDesc::marker_names );
    type.Field( "is_completed", &LayerDesc::is_completed );
}

void AnimationGraphInstanceDesc::Describe( TypeBuilder<AnimationGraphInstanceDesc>& type )
{
    type.Field( "layer_desc_vec", &AnimationGraphInstanceDesc::layer_desc_vec );
}

static const bool s_filed =
    FileTypes<LayerDesc::BlendTreeDataKey, LayerDesc::DataHolder, LayerDesc, AnimationGraphInstanceDesc>();

} // namespace Vorl
