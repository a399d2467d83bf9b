#pragma once

#include <cstdint>
#include <string_view>

namespace Vorl
{

/// What a program is for, and so the stage that it is bound to.
enum class ProgramStage : std::uint8_t
{
    Vertex,
    Fragment,
    Geometry,
    Compute,
    RayTracing
};

/// What scripts call the stages, in their order.
inline constexpr std::string_view cProgramStageWords[] = {
    "vertex_program", "fragment_program", "geometry_program", "compute_program", "raytracing_program" };

} // namespace Vorl
