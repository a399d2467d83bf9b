#include <algorithm>
#include <numeric>

#include <platform/dxgi/Faces.h>

namespace Dxgi
{
namespace
{

using Gpu::GetMachine;

class Adapter final : public Object<IDXGIAdapter3, IDXGIAdapter1, IDXGIAdapter>
{
public:
    explicit Adapter( Gpu::Card& card )
        : card( card )
    {
    }

    HRESULT GetDesc( DXGI_ADAPTER_DESC* description ) override
    {
        *description = { {}, card.vendorId, card.deviceId, card.dedicatedMemory };
        card.name.copy( description->Description, std::size( description->Description ) - 1 );
        return GetMachine().TakeFailure( "GetDesc" );
    }

    HRESULT GetDesc1( DXGI_ADAPTER_DESC1* description ) override
    {
        description->Flags = card.software ? DXGI_ADAPTER_FLAG_SOFTWARE : 0;
        return GetDesc( description );
    }

    HRESULT EnumOutputs( UINT index, IDXGIOutput** output ) override
    {
        *output = index < card.outputs.size() ? CreateOutput( card.outputs[index] ).Detach() : nullptr;
        return *output ? S_OK : DXGI_ERROR_NOT_FOUND;
    }

    HRESULT CheckInterfaceSupport( REFGUID, LARGE_INTEGER* version ) override
    {
        version->QuadPart = INT64( card.driverVersion );
        return GetMachine().TakeFailure( __func__ );
    }

    HRESULT GetParent( REFIID iid, void** parent ) override { return CreateDXGIFactory1( iid, parent ); }

    HRESULT QueryVideoMemoryInfo(
        UINT, DXGI_MEMORY_SEGMENT_GROUP group, DXGI_QUERY_VIDEO_MEMORY_INFO* info ) override
    {
        const bool local = group == DXGI_MEMORY_SEGMENT_GROUP_LOCAL;
        const UINT64 budget = local ? card.localBudget : card.nonLocalBudget;
        *info = { budget, local ? card.localUsage : card.nonLocalUsage, budget / 2, 0 };
        return GetMachine().TakeFailure( __func__ );
    }

    Gpu::Card& card;
};

class Factory final : public Object<IDXGIFactory6, IDXGIFactory5, IDXGIFactory2, IDXGIFactory1>
{
public:
    HRESULT EnumAdapters1( UINT index, IDXGIAdapter1** adapter ) override
    {
        auto& cards = GetMachine().cards;
        *adapter = index < cards.size() ? CreateAdapter( cards[index] ).Detach() : nullptr;
        return *adapter ? S_OK : DXGI_ERROR_NOT_FOUND;
    }

    HRESULT EnumAdapterByGpuPreference( UINT index, DXGI_GPU_PREFERENCE, REFIID iid, void** adapter ) override
    {
        std::vector<Gpu::Card*> cards;
        for ( Gpu::Card& card : GetMachine().cards )
            cards.push_back( &card );
        std::ranges::stable_sort( cards, std::greater(), &Gpu::Card::dedicatedMemory );
        return index < cards.size() ? CreateAdapter( *cards[index] )->QueryInterface( iid, adapter )
                                    : DXGI_ERROR_NOT_FOUND;
    }

    HRESULT MakeWindowAssociation( Win32::HWND, UINT ) override
    {
        return GetMachine().TakeFailure( __func__ );
    }

    HRESULT CreateSwapChain(
        IUnknown* device, const DXGI_SWAP_CHAIN_DESC* description, IDXGISwapChain** chain ) override
    {
        return Dxgi::CreateSwapChain( device, *description, IID_PPV_ARGS( chain ) );
    }

    HRESULT CreateSwapChainForHwnd( IUnknown* device, Win32::HWND window, const DXGI_SWAP_CHAIN_DESC1* wanted,
        const DXGI_SWAP_CHAIN_FULLSCREEN_DESC* fullscreen, IDXGIOutput*, IDXGISwapChain1** chain ) override
    {
        const DXGI_SWAP_CHAIN_DESC description{ { wanted->Width, wanted->Height, {}, wanted->Format },
            wanted->SampleDesc, wanted->BufferUsage, wanted->BufferCount, window,
            !fullscreen || fullscreen->Windowed, wanted->SwapEffect, wanted->Flags };
        return Dxgi::CreateSwapChain( device, description, IID_PPV_ARGS( chain ) );
    }

    HRESULT CheckFeatureSupport( DXGI_FEATURE, void* data, UINT size ) override
    {
        if ( size != sizeof( BOOL ) )
            return E_INVALIDARG;
        *static_cast<BOOL*>( data ) = GetMachine().tearing;
        return S_OK;
    }
};

} // namespace

Gpu::Card* FindCard( IUnknown* adapter )
{
    if ( !adapter )
        return GetMachine().cards.empty() ? nullptr : &GetMachine().cards.front();
    const auto* ours = dynamic_cast<Adapter*>( adapter );
    return ours ? &ours->card : nullptr;
}

ComPtr<IDXGIAdapter3> CreateAdapter( Gpu::Card& card )
{
    return Com::Make<Adapter>( card );
}

} // namespace Dxgi

HRESULT CreateDXGIFactory1( REFIID iid, void** factory )
{
    const HRESULT failure = Gpu::GetMachine().TakeFailure( "CreateDXGIFactory" );
    return failure ? failure : Com::Create<Dxgi::Factory>( iid, factory );
}

HRESULT CreateDXGIFactory2( UINT flags, REFIID iid, void** factory )
{
    const bool missing = flags & DXGI_CREATE_FACTORY_DEBUG && !Gpu::GetMachine().debugLayerInstalled;
    return missing ? DXGI_ERROR_SDK_COMPONENT_MISSING : CreateDXGIFactory1( iid, factory );
}
