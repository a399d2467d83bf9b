#pragma once

#include <vorl/base/ArrayView.h>

namespace Vorl
{

/// Red, green, blue and alpha from 0 to 1. The colours of web pages have their names here:
///
///     node.SetColor( Color::CornflowerBlue );
struct Color
{
    float r = 0;
    float g = 0;
    float b = 0;
    float a = 0;

    constexpr bool operator==( const Color& ) const = default;

#define VORL_COLOR( name, rgb ) static const Color name;
#include <vorl/base/NamedColors.inc>
#undef VORL_COLOR

    static const Color TranslucentBlack10, TranslucentBlack15, TranslucentBlack20;
    static const Color TranslucentWhite25, TranslucentWhite30, TranslucentWhite35, TranslucentWhite40,
        TranslucentWhite45, TranslucentWhite50, TranslucentWhite75;
    static const Color Transparent, TransparentBlack;

private:
    /// From 0xRRGGBB; three decimals of each component are kept.
    static constexpr Color FromRgb( unsigned rgb )
    {
        const auto component = []( unsigned byte )
        { return float( ( byte % 256 * 1000 + 127 ) / 255 / 1000.0 ); };
        return { component( rgb >> 16 ), component( rgb >> 8 ), component( rgb ), 1 };
    }
};

#define VORL_COLOR( name, rgb ) inline constexpr Color Color::name = Color::FromRgb( rgb );
#include <vorl/base/NamedColors.inc>
#undef VORL_COLOR

inline constexpr Color Color::TranslucentBlack10{ 0, 0, 0, 0.1f };
inline constexpr Color Color::TranslucentBlack15{ 0, 0, 0, 0.15f };
inline constexpr Color Color::TranslucentBlack20{ 0, 0, 0, 0.2f };
inline constexpr Color Color::TranslucentWhite25{ 1, 1, 1, 0.25f };
inline constexpr Color Color::TranslucentWhite30{ 1, 1, 1, 0.3f };
inline constexpr Color Color::TranslucentWhite35{ 1, 1, 1, 0.35f };
inline constexpr Color Color::TranslucentWhite40{ 1, 1, 1, 0.4f };
inline constexpr Color Color::TranslucentWhite45{ 1, 1, 1, 0.45f };
inline constexpr Color Color::TranslucentWhite50{ 1, 1, 1, 0.5f };
inline constexpr Color Color::TranslucentWhite75{ 1, 1, 1, 0.75f };
inline constexpr Color Color::Transparent{ 0, 0, 0, 0 };
inline constexpr Color Color::TransparentBlack{ 0, 0, 0, 0 };

/// The named colours by hue, with a transparent one at the end: what a colour picker offers.
ArrayView<const Color> GetColorPalette();

} // namespace Vorl
