#include <thread>

#include <gmock/gmock.h>

#include <platform/com/Object.h>
#include <platform/d3d11/D3D11.h>
#include <platform/gpu/Machine.h>

using namespace testing;

namespace
{

struct Direct3D11 : Test
{
    Direct3D11()
    {
        machine.Reset();
        machine.SetPace( Gpu::Pace::OnDemand );
        const D3D_FEATURE_LEVEL level = D3D_FEATURE_LEVEL_11_0;
        D3D11CreateDevice( nullptr, D3D_DRIVER_TYPE_HARDWARE, nullptr, 0, &level, 1, D3D11_SDK_VERSION,
            &device, nullptr, &immediate );
    }

    ~Direct3D11() override
    {
        device.Reset();
        immediate.Reset();
        EXPECT_THAT( machine.TakeComplaints(), IsEmpty() );
        EXPECT_EQ( Com::g_liveObjects, 0 );
        EXPECT_EQ( machine.cards[0].localUsage + machine.cards[0].nonLocalUsage, 0u );
    }

    ComPtr<ID3D11Buffer> MakeBuffer( D3D11_USAGE usage, UINT bindFlags, UINT access )
    {
        const D3D11_BUFFER_DESC description{ 4, usage, bindFlags, access };
        ComPtr<ID3D11Buffer> buffer;
        device->CreateBuffer( &description, nullptr, &buffer );
        return buffer;
    }

    /// Answers what was there.
    std::string Write( ID3D11Buffer* buffer, D3D11_MAP type, std::string_view text = "" )
    {
        D3D11_MAPPED_SUBRESOURCE mapped;
        EXPECT_EQ( immediate->Map( buffer, 0, type, 0, &mapped ), S_OK );
        const std::string found( static_cast<char*>( mapped.pData ), 4 );
        text.copy( static_cast<char*>( mapped.pData ), 4 );
        immediate->Unmap( buffer, 0 );
        return found;
    }

    Gpu::Machine& machine = Gpu::GetMachine();
    ComPtr<ID3D11Device> device;
    ComPtr<ID3D11DeviceContext> immediate;
};

} // namespace

TEST_F( Direct3D11, DiscardingWaitsForNothingAndLeavesEarlierCommandsTheirBytes )
{
    const auto dynamic = MakeBuffer( D3D11_USAGE_DYNAMIC, D3D11_BIND_VERTEX_BUFFER, D3D11_CPU_ACCESS_WRITE );
    const auto early = MakeBuffer( D3D11_USAGE_STAGING, 0, D3D11_CPU_ACCESS_READ );
    const auto late = MakeBuffer( D3D11_USAGE_STAGING, 0, D3D11_CPU_ACCESS_READ );
    machine.SetPace( Gpu::Pace::Held );
    Write( dynamic.Get(), D3D11_MAP_WRITE_DISCARD, "aaaa" );
    immediate->CopyResource( early.Get(), dynamic.Get() );
    EXPECT_EQ( Write( dynamic.Get(), D3D11_MAP_WRITE_DISCARD, "bbbb" ), "\xCD\xCD\xCD\xCD" );
    EXPECT_EQ( Write( dynamic.Get(), D3D11_MAP_WRITE_NO_OVERWRITE, "c" ), "bbbb" );
    immediate->CopyResource( late.Get(), dynamic.Get() );
    machine.SetPace( Gpu::Pace::OnDemand );
    EXPECT_EQ( Write( late.Get(), D3D11_MAP_READ ), "cbbb" );
    EXPECT_EQ( Write( early.Get(), D3D11_MAP_READ ), "aaaa" );
}

TEST_F( Direct3D11, WhoAsksForAQueryIsNotHeldUp )
{
    const D3D11_QUERY_DESC description{ D3D11_QUERY_EVENT };
    ComPtr<ID3D11Query> query;
    device->CreateQuery( &description, &query );
    const auto dynamic = MakeBuffer( D3D11_USAGE_DYNAMIC, D3D11_BIND_VERTEX_BUFFER, D3D11_CPU_ACCESS_WRITE );
    machine.SetPace( Gpu::Pace::Held );
    Write( dynamic.Get(), D3D11_MAP_WRITE_DISCARD, "aaaa" );
    immediate->End( query.Get() );
    EXPECT_EQ( immediate->GetData( query.Get(), nullptr, 0, 0 ), S_FALSE );
    machine.SetPace( Gpu::Pace::OnDemand );
    HRESULT result = S_FALSE;
    while ( ( result = immediate->GetData( query.Get(), nullptr, 0, 0 ) ) == S_FALSE )
        std::this_thread::yield();
    EXPECT_EQ( result, S_OK );
}

TEST_F( Direct3D11, AListKeepsWhatItBindsButItsOwnerMustToo )
{
    ComPtr<ID3D11DeviceContext> deferred;
    device->CreateDeferredContext( 0, &deferred );
    auto buffer = MakeBuffer( D3D11_USAGE_DEFAULT, D3D11_BIND_INDEX_BUFFER, 0 );
    ID3D11Buffer* const borrowed = buffer.Get();
    deferred->IASetIndexBuffer( borrowed, DXGI_FORMAT_R16_UINT, 0 );
    buffer.Reset();
    EXPECT_EQ( machine.cards[0].localUsage, 4u );
    deferred->IASetIndexBuffer( borrowed, DXGI_FORMAT_R16_UINT, 0 );
    EXPECT_THAT( machine.TakeComplaints(), ElementsAre( HasSubstr( "released" ) ) );
}

TEST_F( Direct3D11, WhatDoesNotSuitIsRefusedAndToldToItsOwnThread )
{
    ComPtr<ID3D11InfoQueue> messages;
    device.As( &messages );
    D3D11_TEXTURE2D_DESC description{ 4, 4, 1, 1, DXGI_FORMAT_R8_UNORM, { 4, 0 }, D3D11_USAGE_DEFAULT,
        D3D11_BIND_RENDER_TARGET | D3D11_BIND_UNORDERED_ACCESS };
    ComPtr<ID3D11Texture2D> texture;
    EXPECT_EQ( device->CreateTexture2D( &description, nullptr, &texture ), E_INVALIDARG );
    description.BindFlags = D3D11_BIND_RENDER_TARGET;
    ASSERT_EQ( device->CreateTexture2D( &description, nullptr, &texture ), S_OK );

    ComPtr<ID3D11RenderTargetView> view;
    const D3D11_RENDER_TARGET_VIEW_DESC plain{
        DXGI_FORMAT_R8_UNORM, D3D11_RTV_DIMENSION( D3D_SRV_DIMENSION_TEXTURE2D ) };
    EXPECT_EQ( device->CreateRenderTargetView( texture.Get(), &plain, &view ), E_INVALIDARG );
    D3D11_MAPPED_SUBRESOURCE mapped;
    EXPECT_EQ( immediate->Map( texture.Get(), 0, D3D11_MAP_READ, 0, &mapped ), E_INVALIDARG );

    std::jthread(
        [&]
        {
            EXPECT_EQ( messages->GetNumStoredMessages(), 0u );
            messages->ClearStoredMessages();
        } )
        .join();
    EXPECT_EQ( messages->GetNumStoredMessages(), 3u );
    EXPECT_EQ( machine.TakeComplaints().size(), 3u );
}
