#pragma once

#include <mutex>

#include <platform/win32/Types.h>

#include <vorl/base/Map.h>
#include <vorl/base/StringHash.h>
#include <vorl/base/Vector.h>

namespace Vorl
{

/// The system's cursors.
enum MouseCursor : std::uint32_t
{
    MOUSE_CURSOR_ARROW,
    MOUSE_CURSOR_IBEAM,
    MOUSE_CURSOR_SIZE_ALL,
    MOUSE_CURSOR_SIZE_WE,
    MOUSE_CURSOR_SIZE_NS,
    MOUSE_CURSOR_SIZE_NESW,
    MOUSE_CURSOR_SIZE_NWSE,
    MOUSE_CURSOR_HAND
};

/// A picture to point with, at its middle. What is more than half opaque is shown.
struct CursorImage
{
    int width = 0;
    int height = 0;
    Vector<std::uint32_t> pixels; ///< from the top row down, each 0xAARRGGBB
};

/// The cursors that have been loaded or made, each once, and the one that is chosen. For any thread.
class CursorChoice
{
public:
    CursorChoice();

    /// An unknown one changes nothing.
    void ChooseSystemCursor( MouseCursor cursor );

    /// The image of that name, or else a cursor file. One that cannot be loaded is reported and changes nothing.
    void ChooseByName( UtfStringView name );

    /// It takes the place of an earlier one of that name from the next choice on.
    void AddImage( UtfStringView name, const CursorImage& image );

    /// The arrow, until another one is chosen.
    Win32::HCURSOR GetChosen() const;

private:
    template<class Load>
    bool Choose( std::uint32_t key, Load load );

    mutable std::mutex m_mutex;
    Map<std::uint32_t, Win32::HCURSOR> m_cursors; ///< by MouseCursor, or by the hash of their name
    Win32::HCURSOR m_chosen = nullptr;
};

} // namespace Vorl
