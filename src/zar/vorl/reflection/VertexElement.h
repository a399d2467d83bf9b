#pragma once

namespace Vorl
{

/// What an element of a vertex means, by the numbers and names that files use. The rendering library's own
/// enumeration is another one; translate by name.
enum class VertexElementSemantic : int
{
    VES_POSITION = 1,
    VES_BLEND_WEIGHTS,
    VES_BLEND_INDICES,
    VES_NORMAL,
    VES_DIFFUSE,
    VES_SPECULAR,
    VES_TEXTURE_COORDINATES,
    VES_BINORMAL,
    VES_TANGENT
};

/// How an element of a vertex is kept.
enum class VertexElementType : int
{
    VET_FLOAT1,
    VET_FLOAT2,
    VET_FLOAT3,
    VET_FLOAT4,
    VET_COLOUR,
    VET_SHORT1,
    VET_SHORT2,
    VET_SHORT3,
    VET_SHORT4,
    VET_UBYTE4,
    VET_COLOUR_ARGB,
    VET_COLOUR_ABGR,
    VET_HALF_FLOAT1,
    VET_HALF_FLOAT2,
    VET_HALF_FLOAT3,
    VET_HALF_FLOAT4,
    VET_FIXED_11_11_10N, ///< three numbers from -1 to 1 in 32 bits
    VET_BYTE4N           ///< four numbers from -1 to 1
};

} // namespace Vorl
