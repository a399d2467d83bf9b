#pragma once

#include <source_location>

#include <platform/d3d12/D3D12.h>

namespace Ogre
{

/// The device whose messages and last steps are logged when a call fails; null unless a setting asks for that.
extern ID3D12Device2* g_d3d12DebugDevice;

[[noreturn]] void abortWithHResult( HRESULT result, const std::source_location& location );
[[noreturn]] void throwRefusal( HRESULT result, const char* what );

/// Ends the program for a failure, after logging what the debug device knows of it.
inline void checkHResult(
    HRESULT result, const std::source_location& location = std::source_location::current() )
{
    if ( FAILED( result ) ) [[unlikely]]
        abortWithHResult( result, location );
}

/// Throws for what the card does not take. A card that is lost ends the program.
inline void checkRefusal( ID3D12Device& device, HRESULT result, const char* what )
{
    if ( FAILED( result ) && SUCCEEDED( device.GetDeviceRemovedReason() ) ) [[unlikely]]
        throwRefusal( result, what );
    checkHResult( result );
}

} // namespace Ogre
