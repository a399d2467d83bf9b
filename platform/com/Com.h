#pragma once

// The one place that includes the adapter for Windows types, and repairs what that breaks: it makes the limits
// of `long` 32 bits wide, and `interface` a macro. Headers that need the macro stand between
// `#define interface struct` and `#undef interface`.

#include <climits>

#pragma push_macro( "LONG_MAX" )
#pragma push_macro( "ULONG_MAX" )
#include <wsl/winadapter.h>
#pragma pop_macro( "LONG_MAX" )
#pragma pop_macro( "ULONG_MAX" )

#include <directx/d3dcommon.h>
#include <directx/dxgicommon.h>
#include <directx/dxgiformat.h>
#include <wsl/wrladapter.h>
#undef interface

using Microsoft::WRL::ComPtr;

namespace Com
{

/// An identifier that is made of a name.
constexpr GUID MakeGuid( const char* name )
{
    UINT64 hash = 0xCBF29CE484222325;
    for ( ; *name; ++name )
        hash = ( hash ^ BYTE( *name ) ) * 0x100000001B3;
    return { UINT32( hash ), UINT16( hash >> 32 ), UINT16( hash >> 48 ), {} };
}

} // namespace Com

/// Lets `__uuidof` and `IID_PPV_ARGS` know an interface that the packaged headers give no identifier.
#define COM_IDENTIFY( Interface )                                                                            \
    __CRT_UUID_DECL( Interface, Com::MakeGuid( #Interface ).Data1, Com::MakeGuid( #Interface ).Data2,        \
        Com::MakeGuid( #Interface ).Data3, 0, 0, 0, 0, 0, 0, 0, 0 )

COM_IDENTIFY( ID3D10Blob )
