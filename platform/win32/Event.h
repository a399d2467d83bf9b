#pragma once

/// Events, on which one thread waits until another sets them.
namespace Win32
{

using HANDLE = void*;

inline constexpr unsigned INFINITE = ~0u;

enum WaitResult : unsigned
{
    WAIT_OBJECT_0 = 0,
    WAIT_TIMEOUT = 0x102,
    WAIT_FAILED = ~0u
};

/// Without `manualReset`, each wait that succeeds resets the event. Attributes and name are null.
HANDLE CreateEventW( void* attributes, bool manualReset, bool initialState, const char16_t* name );

/// These fail for a handle that has been closed.
bool SetEvent( HANDLE event );
WaitResult WaitForSingleObjectEx( HANDLE event, unsigned milliseconds, bool alertable );
bool CloseHandle( HANDLE event );

} // namespace Win32
