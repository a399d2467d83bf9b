#include <vorl/scene/ConstantData.h>

#include <algorithm>
#include <cstring>

#include <vorl/math/ToMatrix.h>
#include <vorl/report/Report.h>

namespace Vorl
{

namespace
{

/// "pose_transforms" and "world_transform".
constexpr std::size_t cPlaceEntryCount = 2;

bool IsLike( const ConstantEntry& a, const ConstantEntry& b )
{
    return a.name == b.name && a.binding == b.binding && a.role == b.role && a.m_dataType == b.m_dataType &&
           a.m_count == b.m_count;
}

/// The entry of the older list that another is blended with: mostly the one in the same place, and itself if none is.
const ConstantEntry& FindOlder( ConstantList older, const ConstantEntry& entry, std::size_t index )
{
    if ( index < older.size() && IsLike( older[index], entry ) )
        return older[index];
    const auto found =
        std::ranges::find_if( older, [&]( const ConstantEntry& other ) { return IsLike( other, entry ); } );
    return found != older.end() ? *found : entry;
}

void BlendTransforms( FrameBlock& block, const ConstantEntry& older, ConstantEntry& entry, float weight )
{
    const auto from = older.GetElements<Math::Transform>(), to = entry.GetElements<Math::Transform>();
    Math::Matrix4* const matrices = block.Take<Math::Matrix4>( to.size() );
    for ( std::size_t i = 0; i < to.size(); ++i )
        matrices[i] = ToMatrix( Math::Transform::Blend( from[i], to[i], weight ) );
    entry.data = matrices;
    entry.m_dataType = DT_MATRIX4;
}

void BlendFloats( FrameBlock& block, const ConstantEntry& older, ConstantEntry& entry, float weight )
{
    const std::span<const float> from = older.GetFloats(), to = entry.GetFloats();
    float* const values = block.Take<float>( to.size() );
    for ( std::size_t i = 0; i < to.size();
          ++i ) // what has not changed stays exact, as numbers that count need
        values[i] = from[i] == to[i] ? to[i] : from[i] * ( 1 - weight ) + to[i] * weight;
    entry.data = values;
}

} // namespace

std::size_t GetConstantDataTypeSize( ConstantDataType type )
{
    switch ( type )
    {
    case DT_FLOAT:
        return sizeof( float );
    case DT_VECTOR4:
        return sizeof( Math::Vector4 );
    case DT_MATRIX4:
        return sizeof( Math::Matrix4 );
    case DT_TRANSFORM:
        return sizeof( Math::Transform );
    }
    Assert( "Should never happen " );
    return 0;
}

const ConstantEntry* FindConstantEntry( ConstantList list, IdString name )
{
    const auto found = std::ranges::find( list, name, &ConstantEntry::name );
    return found != list.end() ? &*found : nullptr;
}

std::size_t MeasureConstants( const RenderableCustomParameters& parameters, const Math::Transform* place )
{
    return FrameBlock::Measure<ConstantEntry>( parameters.GetCount() + ( place ? cPlaceEntryCount : 0 ) ) +
           FrameBlock::Measure<float>( parameters.GetValues().size() ) +
           FrameBlock::Measure<Math::Transform>( place ? 1 : 0 );
}

ConstantList WriteConstants(
    FrameBlock& block, const RenderableCustomParameters& parameters, const Math::Transform* place )
{
    ConstantEntry* const first =
        block.Take<ConstantEntry>( parameters.GetCount() + ( place ? cPlaceEntryCount : 0 ) );
    ConstantEntry* next = first;
    if ( place )
    {
        static const IdString cPose = "pose_transforms", cWorld = "world_transform";
        const void* const copy = std::construct_at( block.Take<Math::Transform>(), *place );
        *next++ = {
            cPose, copy, 1, DT_TRANSFORM, ConstantRole::PoseTransforms, RenderableCustomParameters::cWhole };
        *next++ = {
            cWorld, copy, 1, DT_TRANSFORM, ConstantRole::WorldTransform, RenderableCustomParameters::cWhole };
    }
    float* const values = block.Take<float>( parameters.GetValues().size() );
    std::ranges::copy( parameters.GetValues(), values );
    for ( const auto& [key, placement] : parameters.GetPlacements() )
        *next++ = { key.name, values + placement.offset, placement.count, DT_FLOAT, ConstantRole::Custom,
            key.user_data };
    return { first, next };
}

std::size_t MeasureBlendedConstants( ConstantList newer )
{
    std::size_t size = FrameBlock::Measure<ConstantEntry>( newer.size() );
    for ( const ConstantEntry& entry : newer )
        size += entry.m_dataType == DT_TRANSFORM ? FrameBlock::Measure<Math::Matrix4>( entry.m_count )
                                                 : FrameBlock::Measure<float>( entry.GetFloats().size() );
    return size;
}

ConstantList BlendConstants( FrameBlock& block, ConstantList older, ConstantList newer, BlendWeights weights )
{
    ConstantEntry* const entries = block.Take<ConstantEntry>( newer.size() );
    for ( std::size_t i = 0; i < newer.size(); ++i )
    {
        const ConstantEntry& before = FindOlder( older, newer[i], i );
        ConstantEntry& entry = entries[i] = newer[i];
        if ( entry.m_dataType == DT_TRANSFORM )
            BlendTransforms( block, before, entry, weights.transforms );
        else
            BlendFloats( block, before, entry, weights.values );
    }
    return { entries, newer.size() };
}

ConstantList CopyConstants( FrameBlock& block, ConstantList list )
{
    ConstantEntry* const entries = block.Take<ConstantEntry>( list.size() );
    for ( std::size_t i = 0; i < list.size(); ++i )
    {
        const std::span<const float> values = list[i].GetFloats();
        entries[i] = list[i];
        entries[i].data =
            std::memcpy( block.Take<float>( values.size() ), values.data(), values.size_bytes() );
    }
    return { entries, list.size() };
}

} // namespace Vorl
