#include <vorl/scene/FlatMeshRenderable.h>

#include <algorithm>

#include <vorl/math/ToMatrix.h>
#include <vorl/scene/MeshComponent.h>
#include <vorl/scene/MeshRenderable.h>
#include <vorl/world/SkeletonComponent.h>

namespace Vorl
{

namespace
{

using Entry = FlatMeshRenderable::Entry;

static_assert( sizeof( FlatMeshRenderable ) % alignof( Entry ) == 0 );

std::size_t GetSizeWithEntries( std::size_t entryCount )
{
    return sizeof( FlatMeshRenderable ) + entryCount * sizeof( Entry );
}

FlatMeshRenderable* TakeRecord( FrameBlock& block, std::size_t entryCount )
{
    return reinterpret_cast<FlatMeshRenderable*>( block.Take<std::byte>( GetSizeWithEntries( entryCount ) ) );
}

std::uint32_t CountEntries( MeshRenderable& renderable )
{
    std::size_t count = 0;
    for ( const SubMeshEntry& part : renderable.GetSubMeshEntries() )
        count += part.materials.size();
    return std::uint32_t( count );
}

bool IsFor( const ConstantEntry& parameter, const Entry& entry )
{
    return parameter.binding >= 0 && std::uint32_t( parameter.binding ) == entry.index;
}

/// What takes a vertex from where it was bound to a bone to where the bone is now.
Math::Transform Unbind( const Math::Transform& bone, const Math::Transform& inverseBinding )
{
    const Math::Vector3 scale = bone.scale * inverseBinding.scale;
    const Math::Quaternion orientation = bone.orientation * Mirror( inverseBinding.orientation, scale );
    return {
        orientation, bone.position + RotateVector( orientation, scale * inverseBinding.position ), scale };
}

} // namespace

const ConstantEntry* Entry::FindParameter( IdString name ) const
{
    const ConstantEntry* ofWhole = nullptr;
    for ( const ConstantEntry& parameter : record->parameters )
        if ( parameter.name == name && IsFor( parameter, *this ) )
            return &parameter;
        else if ( parameter.name == name && parameter.binding == RenderableCustomParameters::cWhole )
            ofWhole = &parameter;
    return ofWhole;
}

int Entry::GetParameterCount() const
{
    return int( std::ranges::count_if( record->parameters, [this]( const ConstantEntry& parameter )
        { return parameter.binding == RenderableCustomParameters::cWhole || IsFor( parameter, *this ); } ) );
}

std::size_t FlatMeshWriter::GetRequiredSize() const
{
    const RenderableCustomParameters& parameters = component->GetCustomParameters();
    return FrameBlock::Measure<std::byte>( GetSizeWithEntries( CountEntries( *renderable ) ) ) +
           ( parameters.GetCount() ? MeasureConstants( parameters, nullptr ) : 0 );
}

const FlatMeshRenderable& FlatMeshWriter::Write( FrameBlock& block, int stateIndex ) const
{
    const RenderableCustomParameters& parameters = component->GetCustomParameters();
    const std::uint32_t entryCount = CountEntries( *renderable );
    FlatMeshRenderable* const record = TakeRecord( block, entryCount );
    const Math::Aabb bounds = component->GetLocalBounds();
    ::new ( record ) FlatMeshRenderable{ .transform = *place,
        .centre = bounds.IsEmpty() ? place->position : place->TransformPoint( bounds.center ),
        .mesh = renderable->GetMesh().get(),
        .skeleton = nullptr,
        .transforms = &record->transform,
        .parameters = parameters.GetCount() ? WriteConstants( block, parameters, nullptr ) : ConstantList(),
        .transformCount = 1,
        .entryCount = entryCount,
        .canShareDraw = parameters.GetCount() == 0 || ( component->GetFlags() & RF_SHARE_DRAWS ) };

    Entry* const entries = reinterpret_cast<Entry*>( record + 1 );
    std::uint32_t index = 0;
    for ( const SubMeshEntry& part : renderable->GetSubMeshEntries() )
        for ( std::size_t i = 0; i < part.materials.size(); ++i, ++index )
            entries[index] = {
                record, part.materials[i].get(), part.subMesh, index, part.GetRenderQueue( i ) };

    if ( const std::span<Math::Transform> poses =
             skeleton ? renderable->GetPoses( stateIndex ) : std::span<Math::Transform>();
         !poses.empty() )
    {
        std::ranges::fill( poses.subspan( skeleton->CopyPose( poses.data(), int( poses.size() ) ) ), *place );
        record->skeleton = renderable->GetSkeleton().get();
        record->transforms = poses.data();
        record->transformCount = std::uint32_t( poses.size() );
    }
    return *record;
}

std::size_t FlatMeshBlender::GetRequiredSize() const
{
    return FrameBlock::Measure<std::byte>( GetSizeWithEntries( newer.entryCount ) ) +
           FrameBlock::Measure<Math::Matrix4>( newer.transformCount ) +
           ( newer.parameters.empty() ? 0 : MeasureBlendedConstants( newer.parameters ) );
}

const FlatMeshRenderable& FlatMeshBlender::Write( FrameBlock& block, BlendWeights weights ) const
{
    FlatMeshRenderable* const record =
        ::new ( TakeRecord( block, newer.entryCount ) ) FlatMeshRenderable( newer );
    Entry* entry = reinterpret_cast<Entry*>( record + 1 );
    for ( const Entry& source : newer.GetEntries() )
        ( *entry++ = source ).record = record;
    if ( !newer.parameters.empty() )
        record->parameters = BlendConstants( block, older.parameters, newer.parameters, weights );

    Math::Matrix4* const matrices = block.Take<Math::Matrix4>( newer.transformCount );
    record->transforms = matrices;
    record->transform = Math::Transform::Blend( older.transform, newer.transform, weights.transforms );
    record->centre = older.centre + ( newer.centre - older.centre ) * weights.transforms;
    if ( !newer.skeleton )
    {
        *matrices = ToMatrix( record->transform );
        return *record;
    }
    const bool isAlike = older.skeleton == newer.skeleton && older.transformCount == newer.transformCount;
    const auto* const to = static_cast<const Math::Transform*>( newer.transforms );
    const auto* const from = isAlike ? static_cast<const Math::Transform*>( older.transforms ) : to;
    for ( std::uint32_t bone = 0; bone < newer.transformCount; ++bone )
        matrices[bone] = ToMatrix( Unbind( Math::Transform::Blend( from[bone], to[bone], weights.transforms ),
            newer.skeleton->GetInverseBindingPose( std::int16_t( bone ) ) ) );
    return *record;
}

} // namespace Vorl
