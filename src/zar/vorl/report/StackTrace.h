#pragma once

#include <cstdint>

namespace Vorl
{

class Message;

/// The innermost callers of a thread.
struct StackAddresses
{
    std::uintptr_t addresses[200];
    int count = 0;
};

/// Takes the calling thread's stack, from the caller on or from so many callers further out. After the first
/// time it needs neither memory nor locks of the program's, so that a thread can do it that has crashed.
void CaptureStackAddresses( StackAddresses& stack, int skipped = 0 );

/// Appends a stack to a text like CaptureStackTrace, on whatever thread.
void AppendStackTrace( Message& trace, const StackAddresses& stack );

/// Appends the calling thread's stack to a text, one line a frame, from the caller outwards:
/// "Vector.cpp:14 - Vorl::ReportOutOfBounds". The frames of the reports themselves are left out.
void CaptureStackTrace( Message& trace );

} // namespace Vorl
