#include <gmock/gmock.h>

#include <platform/com/Object.h>
#include <platform/d3d12/Vendors.h>
#include <platform/gpu/Machine.h>
#include <platform/gpu/Work.h>
#include <platform/hlsl/Shader.h>
#include <platform/win32/Host.h>

#include <directx/d3dx12.h>

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

static_assert( LONG_MAX > INT_MAX, "The adapter for Windows types must not narrow the limits of long" );

namespace
{

struct Direct3D12Face : testing::Test
{
    Direct3D12Face()
    {
        machine.Reset();
        Win32::GetHost().Reset();
        ComPtr<ID3D12Debug> debug;
        D3D12GetDebugInterface( IID_PPV_ARGS( &debug ) );
        debug->EnableDebugLayer();
        D3D12CreateDevice( nullptr, D3D_FEATURE_LEVEL_11_0, IID_PPV_ARGS( &device ) );
        const D3D12_COMMAND_QUEUE_DESC direct{};
        device->CreateCommandQueue( &direct, IID_PPV_ARGS( &queue ) );
        device->CreateCommandAllocator( direct.Type, IID_PPV_ARGS( &allocator ) );
        device->CreateCommandList( 0, direct.Type, allocator.Get(), nullptr, IID_PPV_ARGS( &list ) );
    }

    ~Direct3D12Face() override
    {
        machine.Finish();
        EXPECT_THAT( machine.TakeComplaints(), IsEmpty() );
    }

    ComPtr<ID3D12Resource> Create(
        D3D12_HEAP_TYPE heap, const D3D12_RESOURCE_DESC& description, D3D12_RESOURCE_STATES state )
    {
        const CD3DX12_HEAP_PROPERTIES properties( heap );
        ComPtr<ID3D12Resource> resource;
        EXPECT_EQ( device->CreateCommittedResource(
                       &properties, {}, &description, state, nullptr, IID_PPV_ARGS( &resource ) ),
            S_OK );
        return resource;
    }

    ComPtr<ID3D12DescriptorHeap> CreateHeap(
        D3D12_DESCRIPTOR_HEAP_TYPE type, D3D12_DESCRIPTOR_HEAP_FLAGS flags = {} )
    {
        const D3D12_DESCRIPTOR_HEAP_DESC description{ type, 4, flags };
        ComPtr<ID3D12DescriptorHeap> heap;
        device->CreateDescriptorHeap( &description, IID_PPV_ARGS( &heap ) );
        return heap;
    }

    void Transition( ID3D12Resource* resource, D3D12_RESOURCE_STATES before, D3D12_RESOURCE_STATES after )
    {
        const auto barrier = CD3DX12_RESOURCE_BARRIER::Transition( resource, before, after );
        list->ResourceBarrier( 1, &barrier );
    }

    void Submit()
    {
        list->Close();
        queue->ExecuteCommandLists( 1, CommandListCast( list.GetAddressOf() ) );
    }

    Gpu::Machine& machine = Gpu::GetMachine();
    ComPtr<ID3D12Device> device;
    ComPtr<ID3D12CommandQueue> queue;
    ComPtr<ID3D12CommandAllocator> allocator;
    ComPtr<ID3D12GraphicsCommandList> list;
};

} // namespace

TEST_F( Direct3D12Face, CompressedLevelsGoUpAndComeBack )
{
    const auto description = CD3DX12_RESOURCE_DESC::Tex2D( DXGI_FORMAT_BC1_UNORM, 8, 8, 1, 3 );
    const auto texture = Create( D3D12_HEAP_TYPE_DEFAULT, description, D3D12_RESOURCE_STATE_COMMON );
    const auto buffer = CD3DX12_RESOURCE_DESC::Buffer( GetRequiredIntermediateSize( texture.Get(), 0, 3 ) );
    const auto upload = Create( D3D12_HEAP_TYPE_UPLOAD, buffer, D3D12_RESOURCE_STATE_GENERIC_READ );
    const auto readback = Create( D3D12_HEAP_TYPE_READBACK, buffer, D3D12_RESOURCE_STATE_COPY_DEST );
    const D3D12_SUBRESOURCE_DATA levels[] = { { "upper row of two"
                                                "lower row of two",
                                                  16, 32 },
        { "the half", 8, 8 }, { "quarter!", 8, 8 } };
    ASSERT_GT( UpdateSubresources( list.Get(), texture.Get(), upload.Get(), 0, 0, 3, levels ), 0u );
    Transition( texture.Get(), D3D12_RESOURCE_STATE_COPY_DEST, D3D12_RESOURCE_STATE_COPY_SOURCE );
    D3D12_PLACED_SUBRESOURCE_FOOTPRINT footprints[3];
    device->GetCopyableFootprints( &description, 0, 3, 0, footprints, nullptr, nullptr, nullptr );
    for ( UINT level = 0; level < 3; ++level )
    {
        const CD3DX12_TEXTURE_COPY_LOCATION to( readback.Get(), footprints[level] ),
            from( texture.Get(), level );
        list->CopyTextureRegion( &to, 0, 0, 0, &from, nullptr );
    }
    Submit();
    machine.Finish();

    char* bytes = nullptr;
    readback->Map( 0, nullptr, reinterpret_cast<void**>( &bytes ) );
    EXPECT_EQ( std::string( bytes + 256, 16 ), "lower row of two" );
    EXPECT_EQ( std::string( bytes + footprints[2].Offset, 8 ), "quarter!" );
}

TEST_F( Direct3D12Face, ADispatchIsToldWithWhatItBindsAndMissesWhatItLacks )
{
    CD3DX12_ROOT_PARAMETER parameters[2];
    const CD3DX12_DESCRIPTOR_RANGE range( D3D12_DESCRIPTOR_RANGE_TYPE_UAV, 1, 0 );
    parameters[0].InitAsConstantBufferView( 0 );
    parameters[1].InitAsDescriptorTable( 1, &range );
    const CD3DX12_ROOT_SIGNATURE_DESC layout( 2, parameters );
    ComPtr<ID3DBlob> blob;
    ASSERT_EQ( D3D12SerializeRootSignature( &layout, D3D_ROOT_SIGNATURE_VERSION_1, &blob, nullptr ), S_OK );
    ComPtr<ID3D12RootSignature> signature;
    device->CreateRootSignature(
        0, blob->GetBufferPointer(), blob->GetBufferSize(), IID_PPV_ARGS( &signature ) );
    const std::string code = Hlsl::Compile( { "float4 tint; RWTexture2D<float4> result; [numthreads(1,1,1)] "
                                              "void main() { result[int2(0,0)] = tint; }",
                                                "fill.hlsl", "main", "cs_5_0" } )
                                 .code;
    const D3D12_COMPUTE_PIPELINE_STATE_DESC description{ signature.Get(), { code.data(), code.size() } };
    ComPtr<ID3D12PipelineState> pipeline;
    ASSERT_EQ( device->CreateComputePipelineState( &description, IID_PPV_ARGS( &pipeline ) ), S_OK );

    const auto constants = Create(
        D3D12_HEAP_TYPE_UPLOAD, CD3DX12_RESOURCE_DESC::Buffer( 512 ), D3D12_RESOURCE_STATE_GENERIC_READ );
    float* values = nullptr;
    constants->Map( 0, nullptr, reinterpret_cast<void**>( &values ) );
    values[65] = 0.5f;
    const auto texture = Create( D3D12_HEAP_TYPE_DEFAULT,
        CD3DX12_RESOURCE_DESC::Tex2D(
            DXGI_FORMAT_R8_UNORM, 1, 1, 1, 1, 1, 0, D3D12_RESOURCE_FLAG_ALLOW_UNORDERED_ACCESS ),
        D3D12_RESOURCE_STATE_UNORDERED_ACCESS );
    texture->SetName( L"picture" );
    const auto heap =
        CreateHeap( D3D12_DESCRIPTOR_HEAP_TYPE_CBV_SRV_UAV, D3D12_DESCRIPTOR_HEAP_FLAG_SHADER_VISIBLE );
    device->CreateUnorderedAccessView(
        texture.Get(), nullptr, nullptr, heap->GetCPUDescriptorHandleForHeapStart() );

    Gpu::Recorder recorder;
    list->SetDescriptorHeaps( 1, heap.GetAddressOf() );
    list->SetComputeRootSignature( signature.Get() );
    list->SetPipelineState( pipeline.Get() );
    list->SetComputeRootConstantBufferView( 0, constants->GetGPUVirtualAddress() + 256 );
    list->Dispatch( 1, 1, 1 );
    list->SetComputeRootDescriptorTable( 1, heap->GetGPUDescriptorHandleForHeapStart() );
    PIXBeginEvent( list.Get(), 0, "filling" );
    list->Dispatch( 2, 3, 4 );
    Submit();

    const Gpu::Work work = recorder.Take().at( 1 );
    EXPECT_THAT( work.size, ElementsAre( 2, 3, 4 ) );
    EXPECT_THAT( work.events, ElementsAre( "filling" ) );
    EXPECT_THAT( work.Get( "$Globals" ).As<float>(), ElementsAre( 0, 0.5f, 0, 0 ) );
    EXPECT_EQ( work.Get( "result" ).resource, "picture" );
    EXPECT_THAT( machine.TakeComplaints(), ElementsAre( "result: nothing is bound for main of fill.hlsl" ) );

    parameters[1].InitAsConstantBufferView( 0 );
    EXPECT_EQ(
        D3D12SerializeRootSignature( &layout, D3D_ROOT_SIGNATURE_VERSION_1, &blob, nullptr ), E_INVALIDARG );
}

TEST_F( Direct3D12Face, APipelineIsRefusedThatNoCardCouldDrawWith )
{
    CD3DX12_ROOT_PARAMETER parameter;
    parameter.InitAsConstantBufferView( 0, 0, D3D12_SHADER_VISIBILITY_VERTEX );
    const CD3DX12_ROOT_SIGNATURE_DESC layout( 1, &parameter );
    ComPtr<ID3DBlob> blob;
    D3D12SerializeRootSignature( &layout, D3D_ROOT_SIGNATURE_VERSION_1, &blob, nullptr );
    ComPtr<ID3D12RootSignature> signature;
    device->CreateRootSignature(
        0, blob->GetBufferPointer(), blob->GetBufferSize(), IID_PPV_ARGS( &signature ) );
    const D3D12_INPUT_ELEMENT_DESC place{ "Position", 0, DXGI_FORMAT_R32G32B32_FLOAT };

    const std::tuple<std::string, std::string, const char*> cases[] = {
        { "float4 main( float3 p : POSITION, out float2 uv : TEXCOORD1 ) : SV_Position { uv = 0; return c; }",
            "float4 main( float4 at : SV_Position, float2 uv : texcoord1 ) : SV_Target { return uv.xxyy; }",
            "" },
        { "float4 main( float3 p : POSITION1 ) : SV_Position { return 0; }",
            "float4 main() : SV_Target { return 0; }", "nothing writes POSITION1, which main of vs reads" },
        { "float4 main( float3 p : POSITION ) : SV_Position { return 0; }",
            "float4 main( float2 uv : TEXCOORD ) : SV_Target { return 0; }",
            "nothing writes TEXCOORD0, which main of ps reads" },
        { "float4 main( float3 p : POSITION ) : SV_Position { return 0; }",
            "float4 main() : SV_Target { return c; }",
            "no root parameter covers $Globals, which main of ps reads" } };
    for ( const auto& [vertex, pixel, fault] : cases )
    {
        const std::string vs = Hlsl::Compile( { "float4 c;" + vertex, "vs", "main", "vs_5_0" } ).code;
        const std::string ps = Hlsl::Compile( { "float4 c;" + pixel, "ps", "main", "ps_5_0" } ).code;
        const D3D12_GRAPHICS_PIPELINE_STATE_DESC description{ .pRootSignature = signature.Get(),
            .VS = { vs.data(), vs.size() },
            .PS = { ps.data(), ps.size() },
            .InputLayout = { &place, 1 } };
        ComPtr<ID3D12PipelineState> pipeline;
        const HRESULT result = device->CreateGraphicsPipelineState( &description, IID_PPV_ARGS( &pipeline ) );
        EXPECT_EQ( result, *fault ? E_INVALIDARG : S_OK );
        const std::vector<std::string> complaints = machine.TakeComplaints();
        EXPECT_EQ( complaints.empty() ? "" : complaints[0],
            *fault ? "CreateGraphicsPipelineState: " + std::string( fault ) : "" );
    }
}

TEST_F( Direct3D12Face, AnAllocatorThatIsResetTooEarlyIsInTheInfoQueue )
{
    machine.SetPace( Gpu::Pace::Held );
    Submit();
    allocator->Reset();

    ComPtr<ID3D12InfoQueue> messages;
    ASSERT_EQ( device.As( &messages ), S_OK );
    ASSERT_EQ( messages->GetNumStoredMessages(), 1u );
    D3D12_MESSAGE room[8];
    SIZE_T size = sizeof( room );
    ASSERT_EQ( messages->GetMessage( 0, room, &size ), S_OK );
    EXPECT_THAT( room->pDescription, HasSubstr( "reset while the card reads it" ) );
    machine.TakeComplaints();
}

TEST_F( Direct3D12Face, APresentedPictureAppearsInTheWindow )
{
    const auto window = Win32::CreateWindowExW(
        0, []( auto, auto, auto, auto ) { return Win32::LRESULT(); }, u"", Win32::WS_POPUP, 10, 20, 8, 8 );
    ComPtr<IDXGIFactory2> factory;
    CreateDXGIFactory2( 0, IID_PPV_ARGS( &factory ) );
    const DXGI_SWAP_CHAIN_DESC1 description{
        .Width = 4, .Height = 4, .Format = DXGI_FORMAT_R8G8B8A8_UNORM, .BufferCount = 2 };
    ComPtr<IDXGISwapChain1> chain;
    ASSERT_EQ( factory->CreateSwapChainForHwnd( queue.Get(), window, &description, nullptr, nullptr, &chain ),
        S_OK );
    ComPtr<ID3D12Resource> buffer;
    chain->GetBuffer( 0, IID_PPV_ARGS( &buffer ) );
    const auto heap = CreateHeap( D3D12_DESCRIPTOR_HEAP_TYPE_RTV );
    device->CreateRenderTargetView( buffer.Get(), nullptr, heap->GetCPUDescriptorHandleForHeapStart() );

    const float orange[] = { 1, 0.5f, 0, 1 };
    Transition( buffer.Get(), D3D12_RESOURCE_STATE_PRESENT, D3D12_RESOURCE_STATE_RENDER_TARGET );
    list->ClearRenderTargetView( heap->GetCPUDescriptorHandleForHeapStart(), orange, 0, nullptr );
    Transition( buffer.Get(), D3D12_RESOURCE_STATE_RENDER_TARGET, D3D12_RESOURCE_STATE_PRESENT );
    Submit();
    EXPECT_EQ( chain->Present( 1, 0 ), S_OK );
    machine.Finish();
    Win32::Bitmap& screen = Win32::GetHost().screen;
    EXPECT_THAT(
        ( std::array{ screen.At( 9, 20 ), screen.At( 10, 20 ), screen.At( 17, 27 ), screen.At( 17, 28 ) } ),
        ElementsAre( 0, 0xFF8000, 0xFF8000, 0 ) );

    EXPECT_EQ( chain->ResizeBuffers( 0, 0, 0, DXGI_FORMAT_UNKNOWN, 0 ), DXGI_ERROR_INVALID_CALL );
    EXPECT_THAT( machine.TakeComplaints(), ElementsAre( HasSubstr( "still holds a back buffer" ) ) );
    buffer.Reset();
    EXPECT_EQ( chain->ResizeBuffers( 0, 0, 0, DXGI_FORMAT_UNKNOWN, 0 ), S_OK );
    machine.Lose( machine.cards[0] );
    EXPECT_EQ( chain->Present( 1, 0 ), DXGI_ERROR_DEVICE_REMOVED );
}

TEST_F( Direct3D12Face, CallsFailAndInterfacesGoWhenATestSaysSo )
{
    machine.Fail( "CreateFence", E_OUTOFMEMORY, 1, 1 );
    ComPtr<ID3D12Fence> fence;
    for ( const HRESULT expected : { S_OK, E_OUTOFMEMORY, S_OK } )
        EXPECT_EQ( device->CreateFence( 0, {}, IID_PPV_ARGS( &fence ) ), expected );

    ComPtr<ID3D12Device5> newer;
    EXPECT_EQ( device.As( &newer ), S_OK );
    machine.Withhold( "ID3D12Device5" );
    EXPECT_EQ( device.As( &newer ), E_NOINTERFACE );
}
