#pragma once

#include <platform/dxgi/Dxgi.h>

#include <contrib/ogre/render/RenderCapabilities.h>

/// What both render systems ask DXGI about cards and their displays.
namespace Ogre
{

/// The card at that place, the fastest first where the factory can tell; null after the last.
ComPtr<IDXGIAdapter1> enumerateAdapter( IDXGIFactory1& factory, std::uint32_t index );

/// The card at that place, if it is no software adapter and has exactly that name. An empty name stands for any.
ComPtr<IDXGIAdapter1> findNamedAdapter( IDXGIFactory1& factory, std::uint32_t index, const String& name );

GPUVendor getVendor( std::uint32_t pciVendorId );

/// Fills in name, vendor, memory and displays. What the adapter does not tell stays as it is.
void describeAdapter( IDXGIAdapter& adapter, RenderCapabilities& capabilities );

/// The last output whose device name has the text in it, or else the first; null when there is none.
ComPtr<IDXGIOutput> findOutput( IDXGIAdapter& adapter, const String& preferred );

DXGI_FORMAT chooseDepthFormat( GPUVendor vendor, bool withStencil );

} // namespace Ogre
