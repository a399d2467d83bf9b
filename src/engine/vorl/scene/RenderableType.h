#pragma once

#include <cstdint>

namespace Vorl
{

/// The kinds of things that are drawn. Each has its RenderableFunctionTable.
enum RenderableType : std::uint8_t
{
    RT_MESH,
    RT_PARTICLE,
    RT_DYNAMIC,
    RT_CUSTOM,
    RT_COUNT
};

/// The render group of what leaves the choice to its material.
inline constexpr std::uint8_t cDefaultRenderGroup = 50;
/// The group that no view draws; in descriptions it stands for none.
inline constexpr std::uint8_t cNoRenderGroup = 255;

/// The bits of a renderable component's flags.
enum RenderableFlags : std::uint32_t
{
    RF_VISIBLE = 2,
    RF_CAST_SHADOWS = 4,
    RF_SHARE_DRAWS = 8 ///< it is drawn together with its like although it has custom parameters
};

/// How many states the logic side and the render side pass between them.
inline constexpr int cLogicStateCount = 3;

} // namespace Vorl
