#pragma once

#include <platform/com/WideText.h>
#include <platform/d3d12/D3D12.h>
#include <platform/dxgi/Faces.h>

namespace D3D12
{

/// Complains that a function is not provided.
inline HRESULT Refuse( const char* function )
{
    Gpu::GetMachine().Complain( std::string( function ) + " is not provided" );
    return E_NOTIMPL;
}

/// Complains of a call's arguments.
inline HRESULT Reject( Gpu::Device& device, const std::string& reason )
{
    device.Complain( reason );
    return E_INVALIDARG;
}

template<class... Interfaces>
class Named : public Dxgi::Object<Interfaces..., ID3D12Object>
{
public:
    HRESULT SetName( LPCWSTR ) override { return S_OK; }

    HRESULT GetPrivateData( REFGUID, UINT*, void* ) override { return Refuse( __func__ ); }

    HRESULT SetPrivateData( REFGUID, UINT, const void* ) override { return Refuse( __func__ ); }

    HRESULT SetPrivateDataInterface( REFGUID, const IUnknown* ) override { return Refuse( __func__ ); }
};

/// A device as those know it that it makes.
struct Parent
{
    ComPtr<ID3D12Device> face;
    Gpu::Device& gpu;
};

/// What a device makes. It keeps the device alive.
template<class... Interfaces>
class Child : public Named<Interfaces..., ID3D12DeviceChild>
{
public:
    explicit Child( const Parent& parent )
        : m_parent( parent )
    {
    }

    HRESULT GetDevice( REFIID iid, void** device ) override
    {
        return m_parent.face->QueryInterface( iid, device );
    }

protected:
    const Parent m_parent;
};

} // namespace D3D12
