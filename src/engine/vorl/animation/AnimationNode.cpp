#include <vorl/animation/AnimationNode.h>

#include <vorl/animation/AnimationGraph.h>
#include <vorl/reflection/TypeBuilder.h>
#include <vorl/report/Message.h>
#include <vorl/report/Report.h>
#include <vorl/serialization/SerializationArchive.h>

namespace Vorl
{

const UtfString& AnimationStateNode::GetName() const
{
    static const UtfString s_none;
    return metadata ? metadata->name : s_none;
}

void AnimationStateNode::LinkTo( AnimationGraph& graph )
{
    m_graph = &graph;
    if ( const IdString animation = GetAnimationName(); !animation.IsEmpty() )
        graph.animationNames.push_back( animation );
}

void AnimationStateNode::ReportFault( UtfStringView fault, bool mayBeIntended ) const
{
    if ( !m_fault.IsNew() )
        return;
    Message text( GetTypeName(), " '", GetName(), "'" );
    if ( m_graph && !m_graph->GetName().empty() )
        text.Append( " of the graph ", m_graph->GetName() );
    text.Append( ": ", fault );
    if ( mayBeIntended )
        LogWithLocation( text );
    else
        Assert( text );
}

void AnimationNodeMetaData::Describe( TypeBuilder<AnimationNodeMetaData>& type )
{
    type.Field( "position", &AnimationNodeMetaData::position );
    type.Field( "name", &AnimationNodeMetaData::name );
}

void AnimationNode::Describe( TypeBuilder<AnimationNode>& type )
{
    type.Field( "metadata", &AnimationNode::metadata ).Attribute<HiddenFieldAttribute>();
}

void AnimationStateNode::Describe( TypeBuilder<AnimationStateNode>& type )
{
    type.Base<AnimationNode>();
    type.Field( "evaluate_blend_threshold", &AnimationStateNode::evaluateBlendThreshold );
    type.Field( "emit_progress_event", &AnimationStateNode::emitProgressEvent );
}

template<class T>
static bool SerializeAs( SerializationArchive& archive, AnimationDataValueHolder& holder, TypeHash stored )
{
    TypeHash hash = GetTypeHash<T>();
    if ( !archive.IsLoading() )
    {
        T* const value = std::get_if<T>( &holder.value );
        return value && archive.Serialize( "type_hash", hash ) && archive.Serialize( "value", *value );
    }
    T value{};
    if ( stored != hash || !archive.Serialize( "value", value ) )
        return false;
    holder.value = value;
    return true;
}

static bool SerializeHolder( SerializationArchive& archive, AnimationDataValueHolder& holder )
{
    TypeHash stored{};
    if ( archive.IsLoading() )
        archive.Serialize( "type_hash", stored );
    return SerializeAs<bool>( archive, holder, stored ) || SerializeAs<int>( archive, holder, stored ) ||
           SerializeAs<float>( archive, holder, stored ) ||
           SerializeAs<Math::Vector3>( archive, holder, stored );
}

void AnimationDataValueHolder::Describe( TypeBuilder<AnimationDataValueHolder>& type )
{
    type.Serializer<&SerializeHolder>();
}

static const bool s_filed =
    FileTypes<AnimationNodeMetaData, AnimationNode, AnimationStateNode, AnimationDataValueHolder>();

} // namespace Vorl
