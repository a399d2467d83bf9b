#pragma once

#include <vorl/math/Matrix4.h>
#include <vorl/scene/ConcurrentPageAllocator.h>
#include <vorl/scene/RenderableCustomParameters.h>

/// Named shader constants as they travel from the logic side to the render side, in the memory of a frame. A list
/// is measured, then written, and never changed:
///
///     FrameBlock block( memory, MeasureConstants( parameters, &place ) );
///     const ConstantList list = WriteConstants( block, parameters, &place );
namespace Vorl
{

enum ConstantDataType : std::uint8_t
{
    DT_FLOAT = 0,
    DT_VECTOR4 = 1,
    DT_MATRIX4 = 3,
    DT_TRANSFORM = 5
};

/// The bytes of one element. A number that is no type is reported and has none.
std::size_t GetConstantDataTypeSize( ConstantDataType type );

enum class ConstantRole : std::uint8_t
{
    PoseTransforms,
    WorldTransform,
    Custom
};

struct ConstantEntry
{
    IdString name;
    const void* data;
    std::uint32_t m_count; ///< of elements
    ConstantDataType m_dataType;
    ConstantRole role;
    std::int8_t binding; ///< the `user_data` of a custom parameter

    /// The elements as what they are.
    template<class Element>
    std::span<const Element> GetElements() const
    {
        return { static_cast<const Element*>( data ), m_count };
    }

    /// The elements as the floats that all of them are made of.
    std::span<const float> GetFloats() const
    {
        return { static_cast<const float*>( data ),
            m_count * GetConstantDataTypeSize( m_dataType ) / sizeof( float ) };
    }
};

using ConstantList = std::span<const ConstantEntry>;

/// The first entry of a name, or null.
const ConstantEntry* FindConstantEntry( ConstantList list, IdString name );

/// With a place, the list begins with "pose_transforms" and "world_transform", which both hold it.
std::size_t MeasureConstants( const RenderableCustomParameters& parameters, const Math::Transform* place );
ConstantList WriteConstants(
    FrameBlock& block, const RenderableCustomParameters& parameters, const Math::Transform* place );

/// How far a frame has gone from an older state (0) to a newer one (1).
struct BlendWeights
{
    float values;
    float transforms = values; ///< 1 for what has been teleported
};

/// The entries of the newer list, each blended with the older one of its name, binding, type and size, if there is
/// one. Transforms become matrices. The measure of the newer list holds for CopyConstants too.
std::size_t MeasureBlendedConstants( ConstantList newer );
ConstantList BlendConstants(
    FrameBlock& block, ConstantList older, ConstantList newer, BlendWeights weights );

/// A list as it is, in other memory.
ConstantList CopyConstants( FrameBlock& block, ConstantList list );

} // namespace Vorl
