#include <vorl/lamp/LampKeys.h>

#include <algorithm>
#include <iterator>

namespace Vorl
{

static constexpr LampKey cKeys[] = {
    { 8, 1, 14, 0x0E },  // back
    { 9, 2, 1, 0x0F },   // tab
    { 13, 3, 14, 0x1C }, // return
    { 19, 0, 17, 0xC5 }, // pause
    { 20, 3, 1, 0x3A },  // capital
    { 27, 0, 1, 0x01 },  // escape
    { 32, 5, 7, 0x39 },  // space
    { 33, 1, 17, 0xC9 }, // prior
    { 34, 2, 17, 0xD1 }, // next
    { 35, 2, 16, 0xCF }, // end
    { 36, 1, 16, 0xC7 }, // home
    { 37, 5, 15, 0xCB }, // left
    { 38, 4, 16, 0xC8 }, // up
    { 39, 5, 17, 0xCD }, // right
    { 40, 5, 16, 0xD0 }, // down
    { 41, 3, 14, 0x9C }, // select
    { 44, 0, 15, 0xB7 }, // snapshot
    { 45, 1, 15, 0xD2 }, // insert
    { 46, 2, 15, 0xD3 }, // delete
    { '0', 1, 11, 0x0B }, { '1', 1, 2, 0x02 }, { '2', 1, 3, 0x03 }, { '3', 1, 4, 0x04 }, { '4', 1, 5, 0x05 },
    { '5', 1, 6, 0x06 }, { '6', 1, 7, 0x07 }, { '7', 1, 8, 0x08 }, { '8', 1, 9, 0x09 }, { '9', 1, 10, 0x0A },
    { 'A', 3, 2, 0x1E }, { 'B', 4, 7, 0x30 }, { 'C', 4, 5, 0x2E }, { 'D', 3, 4, 0x20 }, { 'E', 2, 4, 0x12 },
    { 'F', 3, 5, 0x21 }, { 'G', 3, 6, 0x22 }, { 'H', 3, 7, 0x23 }, { 'I', 2, 9, 0x17 }, { 'J', 3, 8, 0x24 },
    { 'K', 3, 9, 0x25 }, { 'L', 3, 10, 0x26 }, { 'M', 4, 9, 0x32 }, { 'N', 4, 8, 0x31 }, { 'O', 2, 10, 0x18 },
    { 'P', 2, 11, 0x19 }, { 'Q', 2, 2, 0x10 }, { 'R', 2, 5, 0x13 }, { 'S', 3, 3, 0x1F }, { 'T', 2, 6, 0x14 },
    { 'U', 2, 8, 0x16 }, { 'V', 4, 6, 0x2F }, { 'W', 2, 3, 0x11 }, { 'X', 4, 4, 0x2D }, { 'Y', 2, 7, 0x15 },
    { 'Z', 4, 3, 0x2C }, { 96, 5, 19, 0x52 }, // numpad0
    { 97, 4, 18, 0x4F },                      // numpad1
    { 98, 4, 19, 0x50 },                      // numpad2
    { 99, 4, 20, 0x51 },                      // numpad3
    { 100, 3, 18, 0x4B },                     // numpad4
    { 101, 3, 19, 0x4C },                     // numpad5
    { 102, 3, 20, 0x4D },                     // numpad6
    { 103, 2, 18, 0x47 },                     // numpad7
    { 104, 2, 19, 0x48 },                     // numpad8
    { 105, 2, 20, 0x49 },                     // numpad9
    { 106, 1, 20, 0x37 },                     // multiply
    { 107, 2, 21, 0x4E },                     // add
    { 108, 4, 21, 0x39 },                     // separator
    { 109, 1, 21, 0x4A },                     // subtract
    { 110, 5, 20, 0x53 },                     // decimal
    { 111, 1, 19, 0xB5 },                     // divide
    { 112, 0, 3, 0x3B },                      // f1
    { 113, 0, 4, 0x3C },                      // f2
    { 114, 0, 5, 0x3D },                      // f3
    { 115, 0, 6, 0x3E },                      // f4
    { 116, 0, 7, 0x3F },                      // f5
    { 117, 0, 8, 0x40 },                      // f6
    { 118, 0, 9, 0x41 },                      // f7
    { 119, 0, 10, 0x42 },                     // f8
    { 120, 0, 11, 0x43 },                     // f9
    { 121, 0, 12, 0x44 },                     // f10
    { 122, 0, 13, 0x57 },                     // f11
    { 123, 0, 14, 0x58 },                     // f12
    { 144, 1, 18, 0x45 },                     // numlock
    { 145, 0, 16, 0x46 },                     // scroll
    { 160, 4, 1, 0x2A },                      // lshift
    { 161, 4, 14, 0x36 },                     // rshift
    { 162, 5, 1, 0x1D },                      // lcontrol
    { 163, 5, 14, 0x9D },                     // rcontrol
    { 164, 5, 3, 0x38 },                      // lmenu
    { 165, 5, 11, 0xB8 },                     // rmenu
    { 186, 3, 11, 0x27 },                     // oem 1
    { 187, 1, 13, 0x0D },                     // oem plus
    { 188, 4, 10, 0x33 },                     // oem comma
    { 189, 1, 12, 0x0C },                     // oem minus
    { 190, 4, 11, 0x34 },                     // oem period
    { 191, 4, 12, 0x35 },                     // oem 2
    { 192, 1, 1, 0x29 },                      // oem 3
    { 219, 2, 12, 0x1A },                     // oem 4
    { 220, 2, 13, 0x2B },                     // oem 5
    { 221, 2, 14, 0x1B },                     // oem 6
    { 222, 3, 12, 0x28 },                     // oem 7
};

const LampKey* FindLampKey( int virtualKey )
{
    const LampKey* key = std::ranges::find( cKeys, virtualKey, &LampKey::virtualKey );
    return key != std::end( cKeys ) ? key : nullptr;
}

} // namespace Vorl
