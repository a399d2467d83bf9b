#pragma once

namespace Vorl
{

class Message;

/// Appends the calling thread's stack to a text, one line a frame, from the caller outwards:
/// "Vector.cpp:14 - Vorl::ReportOutOfBounds". The frames of the reports themselves are left out.
void CaptureStackTrace( Message& trace );

} // namespace Vorl
