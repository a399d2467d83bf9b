#include <platform/desktop/BoxFocus.h>

#include <algorithm>
#include <chrono>
#include <cstdlib>

#include <xcb/xcb.h>

namespace Desktop
{
namespace
{

template<class Value>
using Reply = std::unique_ptr<Value, decltype( &std::free )>;

void SetFocus( xcb_connection_t* display, xcb_window_t window )
{
    // A window that is gone by then changes nothing.
    xcb_set_input_focus( display, XCB_INPUT_FOCUS_POINTER_ROOT, window, XCB_CURRENT_TIME );
    // What has only been sent is lost when the connection ends.
    std::free( xcb_get_input_focus_reply( display, xcb_get_input_focus( display ), nullptr ) );
}

} // namespace

BoxFocus::BoxFocus()
    : m_display( xcb_connect( nullptr, nullptr ), &xcb_disconnect )
{
    xcb_connection_t* const display = m_display.get();
    if ( xcb_connection_has_error( display ) )
        return;
    const xcb_window_t root = xcb_setup_roots_iterator( xcb_get_setup( display ) ).data->root;
    const Reply<xcb_get_window_attributes_reply_t> screen(
        xcb_get_window_attributes_reply( display, xcb_get_window_attributes( display, root ), nullptr ),
        &std::free );
    const Reply<xcb_get_input_focus_reply_t> focus(
        xcb_get_input_focus_reply( display, xcb_get_input_focus( display ), nullptr ), &std::free );
    const bool isManaged = !screen || screen->all_event_masks & XCB_EVENT_MASK_SUBSTRUCTURE_REDIRECT;
    if ( isManaged || !focus )
        return;
    m_former = focus->focus;
    const std::uint32_t wanted = XCB_EVENT_MASK_SUBSTRUCTURE_NOTIFY;
    xcb_change_window_attributes( display, root, XCB_CW_EVENT_MASK, &wanted );
    xcb_flush( display );
    m_follower = std::jthread( [this]( const std::stop_token& end ) { FollowNewWindows( end ); } );
}

BoxFocus::~BoxFocus()
{
    WaitForRelease();
    if ( !m_follower.joinable() )
        return;
    m_follower.request_stop();
    m_follower.join();
    SetFocus( m_display.get(), m_former );
}

void BoxFocus::WaitForRelease() const
{
    const auto isKeyDown = [display = m_display.get()]
    {
        const Reply<xcb_query_keymap_reply_t> down(
            xcb_query_keymap_reply( display, xcb_query_keymap( display ), nullptr ), &std::free );
        return down && std::ranges::any_of( down->keys, []( unsigned eight ) { return eight != 0; } );
    };
    // One may be stuck.
    for ( int tries = 0; tries < 100 && isKeyDown(); ++tries )
        std::this_thread::sleep_for( std::chrono::milliseconds( 20 ) );
}

void BoxFocus::FollowNewWindows( const std::stop_token& end ) const
{
    while ( !end.stop_requested() )
    {
        while ( const Reply<xcb_generic_event_t> event{ xcb_poll_for_event( m_display.get() ), &std::free } )
            if ( ( event->response_type & 0x7F ) == XCB_MAP_NOTIFY )
                SetFocus( m_display.get(), reinterpret_cast<const xcb_map_notify_event_t&>( *event ).window );
        std::this_thread::sleep_for( std::chrono::milliseconds( 20 ) );
    }
}

} // namespace Desktop
