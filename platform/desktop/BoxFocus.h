#pragma once

#include <cstdint>
#include <memory>
#include <stop_token>
#include <thread>

struct xcb_connection_t;

namespace Desktop
{

/// Gives the keyboard to a box that opens while this lives, and back to the game at its end. Only needed where nobody
/// manages the windows: there the box would never get it. Everywhere, it ends when the key that has answered is up.
class BoxFocus
{
public:
    BoxFocus();
    ~BoxFocus();
    BoxFocus( const BoxFocus& ) = delete;
    BoxFocus& operator=( const BoxFocus& ) = delete;

private:
    void WaitForRelease() const;
    void FollowNewWindows( const std::stop_token& end ) const;

    const std::unique_ptr<xcb_connection_t, void ( * )( xcb_connection_t* )> m_display;
    std::uint32_t m_former = 0; ///< the window that had it
    std::jthread m_follower;
};

} // namespace Desktop
