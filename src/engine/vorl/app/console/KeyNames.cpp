#include <vorl/app/console/KeyNames.h>

#include <vorl/base/Lexical.h>

namespace Vorl
{

namespace
{
constexpr struct
{
    UtfStringView name;
    std::uint32_t code;
} cKeys[] = {
    { "backspace", 8 },
    { "tab", 9 },
    { "enter", 13 },
    { "pause", 19 },
    { "caps_lock", 20 },
    { "escape", 27 },
    { "space", 32 },
    { "page_up", 33 },
    { "page_down", 34 },
    { "end", 35 },
    { "home", 36 },
    { "left", 37 },
    { "up", 38 },
    { "right", 39 },
    { "down", 40 },
    { "insert", 45 },
    { "delete", 46 },
    { "left_shift", 160 },
    { "right_shift", 161 },
    { "left_control", 162 },
    { "right_control", 163 },
    { "left_alt", 164 },
    { "right_alt", 165 },
    { "dpad_up", 256 },
    { "dpad_down", 257 },
    { "dpad_right", 258 },
    { "dpad_left", 259 },
    { "pad_a", 260 },
    { "pad_b", 261 },
    { "pad_c", 262 },
    { "pad_x", 263 },
    { "pad_y", 264 },
    { "pad_z", 265 },
    { "pad_start", 266 },
    { "pad_back", 267 },
    { "pad_mode", 268 },
    { "pad_rthumb", 269 },
    { "pad_lthumb", 274 },
    { "rs", 279 },
    { "ls", 280 },
    { "rt", 281 },
    { "lt", 282 },
    { "mouse_right", 512 },
    { "mouse_left", 513 },
    { "mouse_middle", 514 },
    { "mouse_extra1", 515 },
    { "mouse_extra2", 516 },
};

constexpr std::uint32_t cF1 = 112;
} // namespace

std::uint32_t FindKeyCode( UtfStringView name )
{
    // Letters have the codes of their capitals.
    if ( name.size() == 1 && name[0] >= 'a' && name[0] <= 'z' )
        return std::uint32_t( name[0] - 'a' + 'A' );
    if ( name.size() == 1 && name[0] >= '0' && name[0] <= '9' )
        return std::uint32_t( name[0] );
    for ( const auto& key : cKeys )
        if ( key.name == name )
            return key.code;
    for ( std::uint32_t number = 1; number <= 24; ++number )
        if ( name == "f" + WriteValue( number ) )
            return cF1 + number - 1;
    return 0;
}

} // namespace Vorl
