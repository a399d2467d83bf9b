#pragma once

#include <platform/com/Com.h>

// The packaged interfaces of Direct3D 12 with their identifiers. Their functions are answered by the software GPU
// (platform/gpu/Machine.h); what the engine never calls is refused with a complaint. <directx/d3dx12.h> may follow.

#define interface struct
#include <directx/d3d12.h>
#undef interface

#include <dxguids/dxguids.h>
