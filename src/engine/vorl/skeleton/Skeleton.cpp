#include <vorl/skeleton/Skeleton.h>

#include <vorl/report/Message.h>
#include <vorl/report/Report.h>
#include <vorl/skeleton/SkeletonUtils.h>

namespace Vorl
{

Skeleton::Skeleton( BoneTable boneTable, Vector<Math::Transform> neutralPose,
    Vector<Math::Transform> inverseBindingPoses, Vector<SharedPtr<SkeletalAnim>> animations )
    : Skeleton( UtfStringView() )
{
    SetBones( std::move( boneTable ), std::move( neutralPose ) );
    m_inverseBindingPoses = std::move( inverseBindingPoses );
    m_animations = std::move( animations );
}

void Skeleton::SetBones( BoneTable boneTable, Vector<Math::Transform> neutralPose )
{
    m_boneTable = std::move( boneTable );
    m_neutralPose = std::move( neutralPose );
    m_parents.clear();
    m_boneOrder.clear();
    Vector<Vector<std::int16_t>> children( m_boneTable.GetBoneCount() );
    for ( std::int16_t bone = 0; bone < m_boneTable.GetBoneCount(); ++bone )
    {
        const IdString name = m_boneTable.GetBone( bone ).m_parent;
        const std::int16_t parent = name.IsEmpty() ? -1 : m_boneTable.FindBoneIndex( name.GetHash() );
        m_parents.push_back( parent );
        ( parent < 0 ? m_boneOrder : children[parent] ).push_back( bone );
    }
    for ( std::size_t i = 0; i < m_boneOrder.size(); ++i )
        for ( const std::int16_t child : children[m_boneOrder[i]] )
            m_boneOrder.push_back( child );

    ComputeModelTransforms( m_inverseBindingPoses, *this, m_neutralPose );
    for ( Math::Transform& bone : m_inverseBindingPoses )
        bone = { bone.orientation.Conjugate(), -bone.position, Math::Vector3( 1 ) / bone.scale };
    SetMirror( 0, {} );
}

void Skeleton::SetMirror( int axis, const Vector<std::pair<std::int16_t, std::int16_t>>& pairs )
{
    Vector<Math::Transform> model;
    ComputeModelTransforms( model, *this, m_neutralPose );
    m_mirrorAxis = axis;
    m_mirrorBones.resize( model.size() );
    const auto pair = [&]( std::int16_t bone, std::int16_t partner )
    {
        m_mirrorBones[bone] = {
            partner, Reflect( model[partner], axis ).orientation.Conjugate() * model[bone].orientation };
    };
    for ( std::int16_t bone = 0; bone < int( model.size() ); ++bone )
        pair( bone, bone );
    for ( const auto& [left, right] : pairs )
    {
        pair( left, right );
        pair( right, left );
    }
}

void Skeleton::TellOfMissingBone( UtfStringView name ) const
{
    const std::lock_guard lock( m_mutex );
    if ( m_missingBones.insert( StringHash( name ) ).second )
        LogWithLocation(
            Message( "The skeleton ", GetName(), " has no bone ", name, ", from which a child hangs" ) );
}

} // namespace Vorl
