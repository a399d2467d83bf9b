#pragma once

#include <platform/d3d12/D3D12.h>

/// What is left behind when the card fails.
namespace Ogre
{

/// Logs what the debug layer has stored.
void dumpDebugMessages( ID3D12Device& device );

/// Logs how far each command list came, and what lay at the address of a page fault.
void dumpDeviceRemovedData( ID3D12Device& device );

/// Called by Aftermath on a thread of its own; writes the dump beside the crash report.
void onGpuCrashDump( const void* dump, UINT32 size, void* userData );

const char* getBreadcrumbOpName( D3D12_AUTO_BREADCRUMB_OP operation );
const char* getDredAllocationTypeName( D3D12_DRED_ALLOCATION_TYPE type );

} // namespace Ogre
