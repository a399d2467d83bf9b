#pragma once

#include <platform/com/Object.h>
#include <platform/dxgi/Dxgi.h>
#include <platform/gpu/Machine.h>
#include <platform/gpu/Queue.h>

/// What DXGI and the faces of Direct3D know of each other.
namespace Dxgi
{

/// An object whose newer interfaces a test can take away with Gpu::Machine::Withhold.
template<class... Interfaces>
class Object : public Com::Object<Interfaces...>
{
public:
    HRESULT QueryInterface( REFIID iid, void** object ) override
    {
        *object = nullptr;
        if ( ( ( iid == __uuidof( Interfaces ) && Gpu::GetMachine().IsWithheld( GetName<Interfaces>() ) ) ||
                 ... ) )
            return E_NOINTERFACE;
        return Com::Object<Interfaces...>::QueryInterface( iid, object );
    }

private:
    template<class Interface>
    static std::string_view GetName()
    {
        const std::string_view mangled = typeid( Interface ).name(); // its length, then the name
        return mangled.substr( mangled.find_first_not_of( "0123456789" ) );
    }
};

/// Offered by whatever a swap chain can be made on.
struct IPresenter : IUnknown
{
    virtual Gpu::Queue& GetQueue() = 0;
    /// The interface's own kind of texture around a back buffer.
    virtual ComPtr<IUnknown> WrapBackBuffer( std::shared_ptr<Gpu::Resource> buffer, DXGI_USAGE usage ) = 0;
};

/// The card behind an adapter; for null the first one. Null when there is none.
Gpu::Card* FindCard( IUnknown* adapter );

ComPtr<IDXGIAdapter3> CreateAdapter( Gpu::Card& card );
ComPtr<IDXGIOutput> CreateOutput( Gpu::Output& output );
HRESULT CreateSwapChain(
    IUnknown* device, const DXGI_SWAP_CHAIN_DESC& description, REFIID iid, void** chain );

} // namespace Dxgi

COM_IDENTIFY( Dxgi::IPresenter )
