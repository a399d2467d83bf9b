#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

namespace Ogre
{

/// How many registers of each kind a program, or an export of a library, needs: up to the last one in use. Those of
/// buffers follow those of textures, and those of acceleration structures follow both.
struct BindingCounts
{
    /// Of all members.
    std::uint64_t getHash() const;

    bool operator==( const BindingCounts& ) const = default;

    std::uint32_t constantBuffers = 0;
    std::uint32_t samplers = 0;
    std::uint32_t textures = 0;
    std::uint32_t buffers = 0;
    std::uint32_t textureUavs = 0;
    std::uint32_t bufferUavs = 0;
    std::uint32_t accelerationStructures = 0; ///< only in exports, as the next
    std::uint32_t registerSpace = 0;
};

/// Throws for what no render system binds to a program that draws.
void checkGraphicsBindings( const BindingCounts& counts );

/// The functions that a ray-tracing library may have, in the order in which they are exported.
inline constexpr std::array cExportKinds = { "raygeneration", "miss", "closesthit", "anyhitOpaque",
    "anyhitAlphaTest", "anyhitIB16", "anyhitIB32", "anyhitVB", "intersection" };

/// A compiled program, and what reflection has found in it. It never changes; a reloaded program has another.
struct HlslCode
{
    /// What one stage hands to the next.
    struct Parameter
    {
        std::string semantic; ///< in capitals
        std::uint32_t index = 0;
        bool generated = false; ///< the card counts it: the id of a vertex, a primitive or an instance
    };

    std::string bytes;
    std::uint64_t hash = 0;         ///< of the bytes
    BindingCounts bindings;         ///< none for a library
    std::uint32_t texturesRead = 0; ///< a bit for each unit
    std::uint32_t samplersThatCompare = 0;

    // Of a program that draws.
    std::vector<Parameter> inputs;
    std::vector<Parameter> outputs;
    std::uint64_t inputSignatureHash = 0;

    std::array<std::optional<BindingCounts>, cExportKinds.size()> exports; ///< of a library, by kind
};

} // namespace Ogre
