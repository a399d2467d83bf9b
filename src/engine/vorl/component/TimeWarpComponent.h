#pragma once

#include <vorl/reflection/TypeName.h>

namespace Vorl
{

/// How a game is to slow time down for a while, and what the picture looks like meanwhile.
struct TimeWarpComponent
{
    float desaturation = 0;
    float red_tone = 0;
    float brightness = 1;
    float contrast = 1;
    float bloom_scale = 1;
    float time_factor = 1;
    float duration = 0;
    float fade_in_time = 0;
    float fade_out_time = 0;
    float delay = 0;
    float timer = 0;

    static void Describe( TypeBuilder<TimeWarpComponent>& type );
};

} // namespace Vorl
