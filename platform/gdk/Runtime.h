#pragma once

#include <cstdint>

/// The part of the game runtime that the engine calls, under the names it has there. It works in memory, on
/// one thread; tests choose its answers through GetHost (Host.h). A negative result is a failure.
namespace Gdk
{

using HRESULT = std::int32_t;
using XTaskQueueHandle = struct XTaskQueue*;

inline constexpr HRESULT E_ABORT = HRESULT( 0x80004004 );
inline constexpr HRESULT E_FAIL = HRESULT( 0x80004005 );
inline constexpr HRESULT E_INVALIDARG = HRESULT( 0x80070057 );

HRESULT XGameRuntimeInitialize();
HRESULT XGameGetXboxTitleId( std::uint32_t* titleId );

enum class XTaskQueueDispatchMode
{
    Manual,
    ThreadPool
};

enum class XTaskQueuePort
{
    Completion
};

HRESULT XTaskQueueCreate(
    XTaskQueueDispatchMode work, XTaskQueueDispatchMode completion, XTaskQueueHandle* queue );

/// Runs the oldest completion or notification that is ready; false when there is none.
bool XTaskQueueDispatch( XTaskQueueHandle queue, XTaskQueuePort port, std::uint32_t timeout );

/// Ends the calls that are pending as cancelled: their completions run before it returns.
void XTaskQueueCloseHandle( XTaskQueueHandle queue );

/// A call that ends later. The block and the call's parameters are used until its completion runs, which
/// happens once if the call started. Without a queue the call ends at once.
struct XAsyncBlock
{
    XTaskQueueHandle queue = nullptr;
    void* context = nullptr;
    void ( *callback )( XAsyncBlock* block ) = nullptr;

    // The runtime's own.
    HRESULT result = 0;
    std::uint64_t value = 0;
};

} // namespace Gdk
