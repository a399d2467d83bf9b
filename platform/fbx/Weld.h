#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

namespace Fbx
{

/// One value for each corner of a mesh: `size` bytes, a multiple of 4, at every `stride` bytes.
struct CornerValues
{
    const void* data;
    std::size_t size;
    std::size_t stride;
};

struct Welded
{
    std::vector<std::uint32_t> corners;  ///< for each vertex, the first corner that has its values
    std::vector<std::uint32_t> vertices; ///< for each corner, its vertex
};

/// Finds the corners that agree in all their values, so that they can share a vertex.
Welded Weld( std::size_t cornerCount, std::span<const CornerValues> values );

} // namespace Fbx
