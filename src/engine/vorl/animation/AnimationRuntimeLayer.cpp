#include <vorl/animation/AnimationRuntimeLayer.h>

#include <array>
#include <bit>
#include <cstring>

#include <vorl/animation/AnimationRuntimeGraph.h>
#include <vorl/data/Database.h>
#include <vorl/report/Message.h>
#include <vorl/report/Report.h>

namespace Vorl
{

/// Transitions that follow each other faster than they end would pile states up without end.
static constexpr std::size_t cMaxShowingStates = 16;

/// Conditions that ask twice for a parameter whose condition does the same, and so on, would never end.
static constexpr int cMaxComputations = 4096;

/// No node has this key. Behind it stands the time with its fractions, which the description's own has no room for.
static constexpr AnimationGraphLayerInstanceDesc::BlendTreeDataKey cTimeKey;

float AnimationRuntimeState::GetBlendProgress() const
{
    return enteredBy && enteredBy->duration > 0
               ? std::clamp( float( time / 1000 ) / enteredBy->duration, 0.0f, 1.0f )
               : 1;
}

AnimationRuntimeLayer::AnimationRuntimeLayer(
    AnimationRuntimeGraph& graph, const AnimationGraphLayer& definition )
    : m_graph( graph )
    , m_definition( definition )
{
    const Skeleton& skeleton = GetSkeleton();
    const int top = definition.boneGroup.empty() ? -1
                                                 : skeleton.GetBoneTable().FindBoneIndex(
                                                       StringHash::CalcHash( definition.boneGroup ) );
    if ( top < 0 && !definition.boneGroup.empty() )
    {
        definition.ReportFault( Message( "there is no bone ", definition.boneGroup ).View() );
        return;
    }
    for ( const std::int16_t bone : skeleton.GetBoneOrder() )
    {
        int above = top < 0 ? top : bone;
        while ( above != top && above >= 0 )
            above = skeleton.GetParents()[above];
        if ( above == top )
            m_bones.push_back( bone );
    }
}

const Skeleton& AnimationRuntimeLayer::GetSkeleton() const
{
    return *m_graph.GetSkeleton();
}

EvalValue AnimationRuntimeLayer::GetParam( StringHash name )
{
    const AnimationGraph::ParamDecl* const declaration = m_graph.GetDefinition()->FindParamDecl( name );
    if ( const ValueVariant* value =
             m_graph.parameters ? m_graph.parameters->FindValueByHash( name ) : nullptr )
    {
        if ( declaration )
            declaration->CheckKind( value->index(), *this );
        return std::visit( []( const auto& held ) { return MakeEvalValue( held ); }, *value );
    }
    if ( !declaration )
        return {};
    if ( std::ranges::count( m_computing, declaration ) > 0 )
    {
        declaration->ReportFault( *this, "leads back to itself" );
        return {};
    }
    m_computationCount = m_computing.empty() ? 1 : m_computationCount + 1;
    if ( m_computationCount > cMaxComputations )
    {
        m_computing[0]->ReportFault( *this, "asks for others too often" );
        return {};
    }
    m_computing.push_back( declaration );
    EvalValue value = declaration->MakeValue( *this );
    m_computing.pop_back();
    return value;
}

void AnimationRuntimeLayer::TellOfKind(
    IdString name, const AnimationDataValueHolder& given, const AnimationDataValueHolder& compared ) const
{
    const AnimationGraph::ParamDecl* const declaration =
        m_graph.GetDefinition()->FindParamDecl( name.GetStringHash() );
    // One of the wanted kind has told it already.
    if ( !declaration || declaration->dataType + 1 != int( compared.value.index() ) )
        m_definition.ReportFault( Message( "the parameter '", name.GetString(), "' is of the kind ",
            given.GetKind(), ", but is compared with one of the kind ", compared.GetKind() )
                                      .View() );
}

AnimationRuntimeState* AnimationRuntimeLayer::Enter( const AnimationStateNode& node )
{
    if ( std::ranges::count( m_entering, &node ) > 0 )
    {
        node.ReportFault( "it leads back to itself" );
        return nullptr;
    }
    const Path path = m_path;
    m_entering.push_back( &node );
    AnimationRuntimeState* const state = node.CreateRuntimeState( *this );
    if ( !state )
        m_path = path;
    m_entering.pop_back();
    return state;
}

AnimationRuntimeState& AnimationRuntimeLayer::ActivateState( const AnimationStateNode& node )
{
    if ( !m_isRestoring )
        m_graph.Notify( &AnimationGraphListener::OnStateTransition, m_definition.name,
            m_states.empty() ? UtfStringView() : m_states.back()->node->GetName().View(), node.GetName() );
    m_states.push_back( MakeUnique<AnimationRuntimeState>() );
    AnimationRuntimeState& state = *m_states.back();
    state.layer = this;
    state.node = &node;
    node.MakeBlocks( state );
    return state;
}

const AnimationStateNode* AnimationRuntimeLayer::LeaveMachine()
{
    std::size_t depth = m_path.size();
    while ( depth > 1 && m_path[depth - 1]->IsReference() )
        --depth;
    if ( depth <= 1 )
        return nullptr;
    do
        --depth;
    while ( m_path[depth - 1]->IsReference() );
    const AnimationStateNode* const left = m_path[depth];
    m_path.resize( depth );
    return left;
}

const AnimationStateTransition* AnimationRuntimeLayer::SelectTransition(
    const AnimationStateNode& source, const AnimationRuntimeState& state, bool onlyAuthoritative )
{
    SmallVector<const AnimationStateTransition*, 8> passing;
    if ( const auto* transitions = source.parent->FindTransitions( &source ) )
        for ( const AnimationStateTransition& transition : *transitions )
            if ( ( transition.isAuthoritative || !onlyAuthoritative ) && transition.Passes( state ) )
                passing.push_back( &transition );
    if ( passing.size() > 1 )
        return passing[std::uniform_int_distribution<std::size_t>( 0, passing.size() - 1 )( m_graph.random )];
    return passing.empty() ? nullptr : passing[0];
}

bool AnimationRuntimeLayer::TakeTransition(
    const AnimationStateNode& source, std::size_t depth, bool onlyAuthoritative )
{
    const AnimationStateTransition* const transition =
        SelectTransition( source, *m_states.back(), onlyAuthoritative );
    if ( !transition )
        return false;
    const Path path = m_path;
    m_path.resize( depth );
    AnimationRuntimeState* const state = Enter( *transition->destination );
    if ( state )
        state->enteredBy = transition;
    else
        m_path = path;
    return state;
}

// What a reference leads to is no source: the reference stands for it in its machine.
void AnimationRuntimeLayer::UpdateTransitions()
{
    std::size_t own = m_path.size();
    while ( m_path[own - 1]->IsReference() )
        --own;
    for ( std::size_t depth = own - 1; depth > 0; --depth )
        if ( !m_path[depth - 1]->IsReference() && TakeTransition( *m_path[depth], depth, true ) )
            return;
    TakeTransition( own < m_path.size() ? *m_path[own] : *m_states.back()->node, own, false );
}

void AnimationRuntimeLayer::BlendStates()
{
    std::size_t first = m_states.size() - 1;
    while (
        first > 0 && m_states[first]->GetBlendProgress() < 1 && m_states.size() - first < cMaxShowingStates )
        --first;
    m_states.erase( m_states.begin(), m_states.begin() + first );
    for ( std::size_t i = 0; i < m_states.size(); ++i )
    {
        AnimationRuntimeState& state = *m_states[i];
        state.pose.markerEvents.clear();
        if ( i + 1 == m_states.size() || state.pose.transforms.empty() ||
             m_states[i + 1]->GetBlendProgress() <= state.node->evaluateBlendThreshold )
            state.node->UpdatePose( state, state.timeStep );
    }
    for ( std::size_t i = 1; i < m_states.size(); ++i )
    {
        const AnimationRuntimeState& entered = *m_states[i];
        const float weight = entered.enteredBy->blendFunction( entered.GetBlendProgress() );
        m_blended.Blend( i == 1 ? m_states[0]->pose : m_blended, entered.pose, weight );
        if ( weight < 0.5f ) // what is entered is heard from its first moment, though the other is nearer
            m_blended.markerEvents.insert( m_blended.markerEvents.end(), entered.pose.markerEvents.begin(),
                entered.pose.markerEvents.end() );
    }
}

// Layers that show each other's pose hand a marker round and round, and a blend takes it from several states.
void AnimationRuntimeLayer::ShowMarkers()
{
    m_markers.clear();
    for ( const MarkerEvent& marker : GetPose().markerEvents )
        if ( !marker.shownBy ) // passed by this layer
            m_markers.push_back( marker );
        else if ( std::ranges::count( *marker.shownBy, this ) == 0 )
        {
            marker.shownBy->push_back( this );
            m_markers.push_back( marker );
        }
        else if ( const auto twin = std::ranges::find( m_markers, marker.shownBy, &MarkerEvent::shownBy );
                  twin != m_markers.end() )
            twin->isEmitted &= marker.isEmitted;
}

const MarkerEvents& AnimationRuntimeLayer::ShareMarkers() const
{
    for ( MarkerEvent& marker : m_markers )
        if ( !marker.shownBy )
            ( marker.shownBy = MakeShared<MarkerEvent::Layers>() )->push_back( this );
    return m_markers;
}

void AnimationRuntimeLayer::PutOnto( BoneTransforms& pose ) const
{
    const BoneTransforms& shown = GetPose().transforms;
    if ( shown.size() < pose.size() )
        return;
    for ( const std::int16_t bone : m_bones )
    {
        Math::Transform& below = pose.data()[bone];
        const Math::Transform& own = shown.data()[bone];
        if ( m_definition.blendType == ALBT_ADD )
            below = Math::Transform::Combine( below, own );
        else
            below =
                m_definition.blendType == ALBT_HALFBLEND ? Math::Transform::Blend( below, own, 0.5f ) : own;
    }
}

void AnimationRuntimeLayer::Update( float seconds, BoneTransforms& pose )
{
    if ( m_states.empty() && !Enter( m_definition ) )
        return m_path.clear();
    for ( const auto& state : m_states )
    {
        state->time += seconds * 1000.0;
        state->timeStep = seconds;
    }
    UpdateTransitions();
    BlendStates();
    ShowMarkers();
    PutOnto( pose );
    if ( m_definition.emitMarkerEvents )
        for ( const MarkerEvent& marker : m_markers )
            if ( !marker.isEmitted )
                m_graph.Notify( &AnimationGraphListener::OnMarker, m_definition.name, marker );
    if ( const AnimationRuntimeState& current = *m_states.back(); current.node->emitProgressEvent )
        m_graph.Notify( &AnimationGraphListener::OnProgress, m_definition.name, current.node->GetName(),
            current.pose.phase );
}

AnimationGraphLayerInstanceDesc AnimationRuntimeLayer::Capture() const
{
    AnimationGraphLayerInstanceDesc description;
    description.layer_name = m_definition.name;
    const AnimationRuntimeState* const state = GetCurrentState();
    if ( !state )
        return description;
    const AnimationStateNode* above = nullptr;
    const auto add = [&]( const AnimationStateNode* node )
    {
        description.state_path.push_back( node->GetName() );
        if ( above && above->FindNext( *this, node->GetName() ) != node )
            description.state_path.back() =
                Message( node->GetName(), "#", node->parent->FindChildIndex( node ).value_or( -1 ) ).View();
        above = node;
    };
    std::ranges::for_each( m_path, add );
    add( state->node );
    description.time = std::uint64_t( std::max( std::round( state->time ), 0.0 ) );
    description.blend_tree_data_map[cTimeKey] = {
        std::bit_cast<std::uint64_t>( state->time ), 0, sizeof( double ) };
    description.is_completed = state->isCompleted;
    for ( const MarkerEvent& marker : state->pose.markerEvents )
        description.marker_names.push_back( marker.markerName );
    for ( const AnimationRuntimeState::Block& block : state->blocks )
        if ( block.isSet )
        {
            const auto words = std::bit_cast<std::array<std::uint64_t, 2>>( block.values );
            description.blend_tree_data_map[block.key] = { words[0], words[1], block.size };
        }
    return description;
}

void AnimationRuntimeLayer::Restore( const AnimationGraphLayerInstanceDesc& description )
{
    const AnimationStateNode* node = &m_definition;
    for ( std::size_t i = 1; node && i < description.state_path.size(); ++i )
    {
        PushPath( *node );
        node = node->FindNext( *this, description.state_path[i] );
    }
    if ( !node || !node->RunsItself() )
        return m_path.clear();
    m_isRestoring = true;
    AnimationRuntimeState& state = ActivateState( *node );
    m_isRestoring = false;
    state.time = double( description.time );
    if ( const auto exact = description.blend_tree_data_map.find( cTimeKey );
         exact != description.blend_tree_data_map.end() )
        if ( const double time = std::bit_cast<double>( exact->second.data1 );
             std::abs( time - state.time ) < 1 )
            state.time = time;
    state.isCompleted = description.is_completed;
    for ( const UtfString& marker : description.marker_names )
        state.pose.markerEvents.push_back( { "", marker, node->GetName() } );
    for ( AnimationRuntimeState::Block& block : state.blocks )
        if ( const auto found = description.blend_tree_data_map.find( block.key );
             found != description.blend_tree_data_map.end() && found->second.size == block.size )
        {
            const std::uint64_t words[] = { found->second.data1, found->second.data2 };
            std::memcpy( block.values, words, block.size );
            block.isSet = true;
        }
    ShowMarkers();
}

} // namespace Vorl
