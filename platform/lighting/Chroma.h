#pragma once

#include <cstdint>

/// The lighting software of two makers, in memory. Neither is there unless a test installs it through GetHost
/// (Host.h). Any thread may call. A colour is red | green << 8 | blue << 16.
namespace Lighting
{

// Razer's is a library whose entry points are found by name.

using HMODULE = struct Library*;
using HANDLE = struct Event*;
using FARPROC = void ( * )();

/// "Init" and "UnInit"; 0 is success.
using ChromaControl = int ( * )();

/// "CreateKeyboardEffect" and the five like it; without colours the device goes dark.
using ChromaCreateEffect = int ( * )( int effect, const std::uint32_t* colors, void* effectId );

/// Null when there is no such library.
HMODULE LoadLibraryA( const char* name );
FARPROC GetProcAddress( HMODULE library, const char* name );
void FreeLibrary( HMODULE library );

/// An event by whose name the maker's software sees that a program uses it.
HANDLE CreateEventA( bool manualReset, bool signalled, const char* name );
void CloseHandle( HANDLE event );

} // namespace Lighting
