#include <cmath>

#include <vorl/animation/AnimationEvalNode.h>
#include <vorl/math/Euler.h>
#include <vorl/reflection/TypeBuilder.h>
#include <vorl/report/Message.h>
#include <vorl/report/Report.h>

// The nodes whose pose changes a single bone.

namespace Vorl
{

namespace
{

using Math::Transform;
using Math::Vector3;

struct AnimationMakeTransformNode : EvalNodeOf<AnimationMakeTransformNode>
{
    static constexpr EvalSlot cSlots[] = {
        { POSE, "pose" }, { VECTOR, "pos", true }, { VECTOR, "rot", true }, { VECTOR, "scale", true } };
    IdString boneName;

    EvalValue Evaluate( const EvalContext& context ) const override
    {
        PoseHandle pose = context.NewNeutralPose();
        if ( const int bone = context.GetSkeleton().GetBoneTable().FindBoneIndex( boneName.GetHash() );
             bone >= 0 )
        {
            Transform transform;
            transform.position = PullAs<Vector3>( context, 0 ).value_or( Vector3() );
            if ( const Optional<Vector3> turn = PullAs<Vector3>( context, 1 ) )
            {
                const Math::Euler angles{
                    { Math::Radian{ turn->x }, Math::Radian{ turn->y }, Math::Radian{ turn->z } } };
                transform.orientation =
                    Math::Quaternion::FromRotationMatrix( angles.ToRotationMatrix() ).Normalized();
            }
            transform.scale = PullAs<Vector3>( context, 2 ).value_or( Vector3( 1 ) );
            const Vector3 sum = transform.position + transform.orientation.Vector() + transform.scale;
            if ( std::isfinite( sum.x + sum.y + sum.z ) )
                pose->transforms[bone] = transform;
            else
                ReportFault( "its input is not a number" );
        }
        else
            ReportFault( Message( "there is no bone ", boneName.GetString() ).View() );
        return MakeEvalValue( std::move( pose ) );
    }

    static void AddFields( auto& type ) { type.Field( "bone_name", &AnimationMakeTransformNode::boneName ); }
};

/// Gives the correction that `Reach( local, toParent, place, goal )` makes to a bone of the current pose.
template<class Self>
struct GoalNodeOf : EvalNodeOf<Self>
{
    static constexpr EvalSlot cSlots[] = { { EvalSlot::POSE, "pose" }, { EvalSlot::VECTOR, "goal" } };
    UtfString endBone;
    IdString ikBone;

    EvalValue Evaluate( const EvalContext& context ) const override
    {
        const Optional<Vector3> goal = this->template PullAs<Vector3>( context, 0 );
        const Skeleton& skeleton = context.GetSkeleton();
        const int bone = skeleton.GetBoneTable().FindBoneIndex( ikBone.GetHash() );
        const bool isUsable = bone >= 0 && skeleton.GetParents()[bone] >= 0;
        if ( !isUsable )
            this->ReportFault(
                Message( "there is no bone ", ikBone.GetString(), " that has a parent" ).View() );
        if ( !isUsable || !goal )
            return {};
        if ( !std::isfinite( goal->x + goal->y + goal->z ) )
        {
            this->ReportFault( "its goal is no finite place" );
            return MakeEvalValue( context.NewNeutralPose() );
        }
        const auto localOf = [&]( std::size_t index )
        {
            return Transform::Combine( skeleton.GetNeutralPose()[index],
                index < context.currentPose.size() ? context.currentPose[index] : Transform() );
        };
        SmallVector<int, 16> above;
        for ( int index = skeleton.GetParents()[bone]; index >= 0; index = skeleton.GetParents()[index] )
            above.push_back( index );
        Transform parent;
        for ( ; !above.empty(); above.pop_back() )
            parent = Transform::Combine( parent, localOf( above.back() ) );
        const Transform local = localOf( bone );
        Transform wanted = local;
        static_cast<const Self*>( this )->Reach(
            wanted, parent.Inverse(), parent.TransformPoint( local.position ), *goal );
        PoseHandle pose = context.NewNeutralPose();
        pose->transforms[bone] = Transform::Combine( local.Inverse(), wanted );
        return MakeEvalValue( std::move( pose ) );
    }

    static void AddFields( TypeBuilder<Self>& type )
    {
        type.Field( "end_bone", &Self::endBone );
        type.Field( "ik_bone", &Self::ikBone );
    }
};

struct AnimationLookAtNode : GoalNodeOf<AnimationLookAtNode>
{
    enum GoalType
    {
        POSITION,
        DIRECTION
    };

    int goalType = POSITION;

    void Reach( Transform& local, const Transform& toParent, const Vector3& place, const Vector3& goal ) const
    {
        if ( ( goalType == DIRECTION ? goal : goal - place ).Length() < 0.0001f )
            return; // there is nothing to look at, as with a stick at rest
        const auto towards = [&]( const Vector3& point )
        { return toParent.TransformPoint( point ) - local.position; };
        local.SetForward(
            towards( goalType == DIRECTION ? place + goal : goal ), towards( place + Vector3( 0, 1, 0 ) ) );
    }

    static void AddFields( TypeBuilder<AnimationLookAtNode>& type )
    {
        GoalNodeOf::AddFields( type );
        type.Field( "goal_type", &AnimationLookAtNode::goalType )
            .Attribute<EnumAttribute>( MakeChoices( { "POSITION", "DIRECTION" } ) );
    }
};

struct AnimationMoveToNode : GoalNodeOf<AnimationMoveToNode>
{
    void Reach( Transform& local, const Transform& toParent, const Vector3&, const Vector3& goal ) const
    {
        local.position = toParent.TransformPoint( goal );
    }
};

} // namespace

static const bool s_filed = FileTypes<AnimationMakeTransformNode, AnimationLookAtNode, AnimationMoveToNode>();

} // namespace Vorl
