#pragma once

#include <platform/d3d12/Vendors.h>

#include <contrib/ogre/render/RenderCapabilities.h>

namespace Ogre
{

/// With the debug layer if the settings ask for it; where that is not installed, they are switched off.
ComPtr<IDXGIFactory2> createDXGIFactory();

/// The card at that place if it has exactly that name and Direct3D 12; else null.
ComPtr<IDXGIAdapter1> findAdapter( IDXGIFactory2& factory, std::uint32_t index, const String& name );

/// Of the cards with Direct3D 12 and a part of the desktop: that of the primary monitor, and among equals that with
/// the most memory. Null when there is none.
ComPtr<IDXGIAdapter1> chooseAdapter( IDXGIFactory2& factory );

/// The device on one card, with the debugging and the vendor's extensions that the settings ask for.
class D3D12Device
{
public:
    /// Without an adapter, or a device on it, the program ends.
    D3D12Device( ComPtr<IDXGIFactory2> factory, ComPtr<IDXGIAdapter1> adapter );
    ~D3D12Device();

    ID3D12Device2& get() const { return *m_device.Get(); }

    IDXGIAdapter1& getAdapter() const { return *m_adapter.Get(); }

    IDXGIFactory2& getDXGIFactory() const { return *m_factory.Get(); }

    void fillCapabilities( RenderCapabilities& capabilities ) const;

private:
    void enableDebugging() const;
    void createThroughAgs();
    void filterMessages() const;
    bool supportsShaderModel63() const;
    bool isVega() const;

    const ComPtr<IDXGIFactory2> m_factory;
    const ComPtr<IDXGIAdapter1> m_adapter;
    ComPtr<ID3D12Device2> m_device;
    GPUVendor m_vendor = GPU_UNKNOWN;
    UINT m_pciDeviceId = 0;
    bool m_crashDumps = false;
    AGSContext* m_agsContext = nullptr;
    AGSGPUInfo m_agsGpuInfo;
};

} // namespace Ogre
