#pragma once

#include <platform/d3d12/Child.h>

namespace D3D12
{

/// An ID3D12InfoQueue with the device's complaints, all of them errors.
HRESULT CreateInfoQueue( const Parent& parent, REFIID iid, void** queue );

/// An ID3D12DeviceRemovedExtendedData that tells Gpu::Card::crash once the card is lost.
HRESULT CreateRemovedData( const Parent& parent, REFIID iid, void** data );

} // namespace D3D12
