#pragma once

#include <platform/com/Com.h>

// The interfaces through which both compilers tell what compiled code binds, for both versions of Direct3D.

#define interface struct
#include <directx/d3d12shader.h>
#undef interface

COM_IDENTIFY( ID3D12ShaderReflection )
COM_IDENTIFY( ID3D12LibraryReflection )
