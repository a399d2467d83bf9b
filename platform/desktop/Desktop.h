#pragma once

#include <span>
#include <string>

/// The machine's own desktop. While a session is open, the windows of the program are seen there, and its user's
/// keys, mouse, clipboard and pads reach the program; the calls of win32, dxgi and pads stay as they are.
///
///     int main()
///     {
///         const Desktop::Session desktop; // before anything that asks for monitors or makes a window
///         ...
///     }
///
/// The thread that opens a session also makes the windows and takes their messages.
namespace Desktop
{

/// Opens when there is a display; otherwise all stays in memory. There is one at a time.
class Session
{
public:
    Session();
    ~Session();
    Session( const Session& ) = delete;
    Session& operator=( const Session& ) = delete;

    bool IsOpen() const { return m_open; }

    /// What it shows windows on, or why it does not; one line.
    const std::string& GetStatus() const { return m_status; }

private:
    bool m_open = false;
    std::string m_status;
};

/// Whether a window of the program is seen now.
bool HasWindow();

/// How much text surely fits into a box on the smallest monitor, whatever its font.
struct TextRoom
{
    std::size_t lines;
    std::size_t lineLength;
};

TextRoom GetTextRoom();

/// Asks the user in a box, from any thread, and answers the number of the button; -1 when it cannot be shown. Return and
/// Escape press the one with the number `preferred`.
int Ask( const char* title, const char* text, std::span<const char* const> buttons, int preferred );

} // namespace Desktop
