#pragma once

#include <cstdint>

#include <vorl/report/Report.h>

namespace Vorl
{

/// How large the application's window is, and whether it covers the screen.
struct DisplaySize
{
    std::int32_t width = 1280;
    std::int32_t height = 720;
    bool fullscreen = false;
    bool borderless = false;

    DisplaySize() = default;

    DisplaySize( std::int32_t w, std::int32_t h, bool fullscreen = false, bool borderless = false )
        : width( w )
        , height( h )
        , fullscreen( fullscreen )
        , borderless( borderless )
    {
        VORL_ASSERT( w >= 0 );
        VORL_ASSERT( h >= 0 );
    }
};

} // namespace Vorl
