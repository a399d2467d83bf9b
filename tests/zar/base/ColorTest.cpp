#include <gtest/gtest.h>

#include <vorl/base/Color.h>

using namespace Vorl;

TEST( Color, NamesTheColorsOfWebPages )
{
    EXPECT_EQ( Color::AliceBlue, Color( 0.941f, 0.973f, 1, 1 ) );
    EXPECT_EQ( Color::Gray, Color( 0.502f, 0.502f, 0.502f, 1 ) );
    EXPECT_EQ( Color::White, Color( 1, 1, 1, 1 ) );
    EXPECT_EQ( Color::Black, Color( 0, 0, 0, 1 ) );
    EXPECT_EQ( Color::Aqua, Color::Cyan );

    const auto palette = GetColorPalette();
    EXPECT_EQ( palette.size(), 141u );
    EXPECT_EQ( palette[0], Color::IndianRed );
    EXPECT_EQ( palette[140], Color::TransparentBlack );
}
