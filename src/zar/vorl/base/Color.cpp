#include <vorl/base/Color.h>

namespace Vorl
{

ArrayView<const Color> GetColorPalette()
{
    static constexpr Color cPalette[] = {
#define VORL_COLOR( name, rgb ) Color::name,
#include <vorl/base/NamedColors.inc>
#undef VORL_COLOR
        Color::TransparentBlack };
    return { cPalette, std::size( cPalette ) };
}

} // namespace Vorl
