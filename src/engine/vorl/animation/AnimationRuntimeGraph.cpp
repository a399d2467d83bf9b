#include <vorl/animation/AnimationRuntimeGraph.h>

namespace Vorl
{

AnimationRuntimeGraph::AnimationRuntimeGraph( SharedPtr<const AnimationGraph> graph,
    SharedPtr<const Skeleton> skeleton, std::uint32_t owner, const AnimationGraphInstanceDesc& start )
    : random( StringHash::CalcHash( { reinterpret_cast<const char*>( &owner ), sizeof( owner ) } ) )
    , m_graph( std::move( graph ) )
    , m_skeleton( std::move( skeleton ) )
    , m_owner( owner )
{
    Vector<const AnimationGraphLayerInstanceDesc*> stored; // that no layer has taken
    for ( const AnimationGraphLayerInstanceDesc& layer : start.layer_desc_vec )
        stored.push_back( &layer );
    for ( const auto& layer : m_graph->layers )
    {
        m_layers.push_back( MakeUnique<AnimationRuntimeLayer>( *this, *layer ) );
        const auto found = std::ranges::find_if(
            stored, [&]( const auto* description ) { return description->layer_name == layer->name; } );
        if ( found == stored.end() )
            continue;
        m_layers.back()->Restore( **found );
        stored.erase( found );
    }
}

void AnimationRuntimeGraph::Update( float seconds )
{
    m_pose.assign( m_skeleton->GetBoneCount(), Math::Transform() );
    for ( const auto& layer : m_layers )
        layer->Update( seconds, m_pose );
}

AnimationGraphInstanceDesc AnimationRuntimeGraph::Capture() const
{
    AnimationGraphInstanceDesc description;
    for ( const auto& layer : m_layers )
        description.layer_desc_vec.push_back( layer->Capture() );
    return description;
}

const AnimationRuntimeLayer* AnimationRuntimeGraph::FindLayer( UtfStringView name ) const
{
    for ( const auto& layer : m_layers )
        if ( layer->GetDefinition().name == name )
            return layer.get();
    return nullptr;
}

} // namespace Vorl
