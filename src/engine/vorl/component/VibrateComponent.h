#pragma once

#include <vorl/reflection/TypeName.h>

namespace Vorl
{

/// Whose pad is meant; the values are bits.
enum VibratedPlayer : std::uint8_t
{
    VP_BLUE = 1,
    VP_GREEN = 2,
    VP_BOTH = 4
};

/// How a game is to shake a pad.
struct VibrateComponent
{
    float left = 0;
    float right = 0;
    float duration = 0;
    std::uint8_t player = VP_BOTH;

    static void Describe( TypeBuilder<VibrateComponent>& type );
};

} // namespace Vorl
