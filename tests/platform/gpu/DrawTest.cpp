// Draws and dispatches among copies, in the order of the queue.

#include <gmock/gmock.h>

#include <platform/gpu/Machine.h>
#include <platform/gpu/Queue.h>
#include <platform/gpu/vulkan/Context.h>
#include <platform/hlsl/Shader.h>

using namespace Gpu;
using namespace Gpu::Commands;
using testing::Each;
using testing::ElementsAre;
using testing::IsEmpty;

namespace
{

constexpr unsigned cEdge = 4;
constexpr int cTriangles = 4;

constexpr char cWhole[] = R"(
    float4 main( uint id : SV_VertexID, out float2 uv : TEXCOORD ) : SV_Position
    {
        uv = float2( id == 2 ? 2 : 0, id == 1 ? 2 : 0 );
        return float4( uv.x * 2 - 1, 1 - uv.y * 2, 0, 1 );
    })";

struct Draws : testing::Test
{
    Draws()
    {
        machine.Reset();
        machine.draws = true;
        device = std::make_shared<Device>( machine.cards[0], Device::DriverKeepsOrder );
        queue.emplace( device, Queue::Drawing );
        target = MakeTexture();
        constants = device->CreateResource( { .width = 256 } );
    }

    ~Draws() override
    {
        machine.Finish();
        EXPECT_THAT( machine.TakeComplaints(), IsEmpty() );
    }

    static Program Compile( const std::string& text, const char* kind )
    {
        const Hlsl::Compiled compiled =
            Hlsl::Compile( { .text = text, .name = "test", .entryPoint = "main", .target = kind } );
        EXPECT_EQ( compiled.errors, "" );
        const auto shader = Hlsl::ReadCode( compiled.code );
        return { *shader, shader->functions.front(), compiled.code };
    }

    SetPipeline Paint( const std::string& pixelProgram, const char* vertexProgram = cWhole,
        std::vector<InputElement> inputs = {} )
    {
        Pipeline pipeline{ .inputs = std::move( inputs ) };
        pipeline.programs[std::size_t( Stage::Vertex )] = Compile( vertexProgram, "vs_5_0" );
        if ( !pixelProgram.empty() )
            pipeline.programs[std::size_t( Stage::Pixel )] = Compile( pixelProgram, "ps_5_0" );
        pipeline.fixed.writeMask = 0xF;
        return { device->AddPipeline( std::move( pipeline ) ) };
    }

    std::shared_ptr<Resource> MakeTexture( DXGI_FORMAT format = DXGI_FORMAT_R8G8B8A8_UNORM )
    {
        return device->CreateResource(
            { .shape = Shape::Texture2D, .format = format, .width = cEdge, .height = cEdge } );
    }

    std::shared_ptr<Resource> MakeUpload( const std::vector<float>& values )
    {
        auto upload = device->CreateResource( { .heap = Heap::Upload, .width = 256 } );
        std::memcpy( upload->GetBytes(), values.data(), values.size() * sizeof( float ) );
        return upload;
    }

    static Descriptor View( const Resource& texture )
    {
        return { .kind = Descriptor::OfTexture,
            .format = texture.description.format,
            .texture = texture.id,
            .view = ViewKind::Texture2D };
    }

    template<class... Command>
    void Submit( const Command&... commands )
    {
        const auto list = std::make_shared<CommandList>();
        list->Add( SetTopology{ cTriangles } );
        list->Add( SetTarget{ 0, View( *target ) } );
        list->Add( SetViewport{ { 0, 0, cEdge, cEdge } } );
        list->Add( SetScissor{ { 0, 0, cEdge, cEdge } } );
        list->Add(
            Bind{ Stage::Pixel, Register::Constants, 0, Descriptor::Buffer( constants->GetAddress() ) } );
        ( list->Add( commands ), ... );
        queue->Submit( { &list, 1 } );
    }

    std::vector<std::uint32_t> Read( const Resource& texture )
    {
        machine.Finish();
        const auto* texels = reinterpret_cast<const std::uint32_t*>( texture.GetBytes() );
        return { texels, texels + cEdge * cEdge };
    }

    static constexpr Draw cDraw{ false, 3, 1, 0, 0 };

    Machine& machine = GetMachine();
    std::shared_ptr<Device> device;
    std::optional<Queue> queue;
    std::shared_ptr<Resource> target, constants;
};

} // namespace

TEST_F( Draws, SeeTheConstantsOfTheirTime )
{
    const auto red = MakeUpload( { 1, 0, 0, 1 } ), green = MakeUpload( { 0, 1, 0, 1 } );
    const SetPipeline paint = Paint( "float4 colour; float4 main() : SV_Target { return colour; }" );
    const auto write = [&]( const Resource& from ) {
        return CopyBytes{ constants->GetAddress(), from.GetAddress(), 16 };
    };
    Submit( paint, write( *red ), cDraw, write( *green ), SetScissor{ { 0, 0, 1, cEdge } }, cDraw );
    Submit( write( *red ) );
    const std::vector<std::uint32_t> texels = Read( *target );
    EXPECT_THAT( std::vector( texels.begin(), texels.begin() + cEdge ),
        ElementsAre( 0xFF00FF00, 0xFF0000FF, 0xFF0000FF, 0xFF0000FF ) );
}

TEST_F( Draws, ReadWhatOthersHaveDrawn )
{
    const auto other = MakeTexture(), copy = MakeTexture();
    const SetPipeline paint = Paint( "float4 main() : SV_Target { return float4( 0, 0, 1, 1 ); }" );
    const SetPipeline read =
        Paint( "Texture2D map; SamplerState s; float4 main( float4 p : SV_Position, float2 uv : "
               "TEXCOORD ) : SV_Target { return map.Sample( s, uv ) + float4( 1, 0, 0, 0 ); }" );
    Submit( paint, cDraw, SetTarget{ 0, View( *other ) },
        Bind{ Stage::Pixel, Register::Read, 0, View( *target ) }, read, cDraw,
        CopyTexels{ { copy->id }, { other->id }, cEdge, cEdge, 1 },
        Clear{ View( *other ), {}, 0xF, RenderTarget } );
    EXPECT_THAT( Read( *copy ), Each( 0xFFFF00FF ) );
    EXPECT_THAT( Read( *other ), Each( 0u ) );
}

TEST_F( Draws, CountTheirVerticesFrom0WhereverTheyLie )
{
    constexpr unsigned cSkipped = 2;
    const auto vertices = MakeUpload( { 0, 0, 0, 0, -1, 1, 3, 1, -1, -3 } );
    const auto indices = device->CreateResource( { .heap = Heap::Upload, .width = 8 } );
    const std::uint16_t numbers[] = { 0, 1, 2 };
    std::memcpy( indices->GetBytes(), numbers, sizeof( numbers ) );
    const SetPipeline paint = Paint( "float4 main() : SV_Target { return float4( 0, 1, 0, 1 ); }",
        "float4 main( float2 place : PLACE, uint id : SV_VertexID ) : SV_Position "
        "{ return id < 3 ? float4( place, 0, 1 ) : 0; }",
        { { .semantic = "PLACE", .format = DXGI_FORMAT_R32G32_FLOAT } } );
    for ( const Draw& draw : { Draw{ false, 3, 1, cSkipped, 0 }, Draw{ true, 3, 1, 0, cSkipped } } )
    {
        Submit( Clear{ View( *target ), {}, 0xF, RenderTarget }, paint,
            SetVertexBuffer{ 0, { vertices->GetAddress(), 40, 8 } },
            SetIndexBuffer{ { indices->GetAddress(), 6, 2 } }, draw );
        EXPECT_THAT( Read( *target ), Each( 0xFF00FF00 ) ) << draw.indexed;
    }
}

TEST_F( Draws, LeaveColoursAloneWithoutAPixelProgram )
{
    Submit( Paint( "" ), cDraw );
    EXPECT_THAT( Read( *target ), Each( 0u ) );
}

TEST_F( Draws, AreLeftOutWhereOnlyTheEngineCounts )
{
    machine.draws = false;
    Submit( Paint( "float4 main() : SV_Target { return 1; }" ), cDraw );
    EXPECT_THAT( Read( *target ), Each( 0u ) );
}

TEST_F( Draws, DispatchesWriteBuffersAndTextures )
{
    Pipeline pipeline;
    pipeline.programs[std::size_t( Stage::Compute )] =
        Compile( "RWStructuredBuffer<uint> list : register( u0 ); RWTexture2D<float4> map : register( u1 ); "
                 "[numthreads( 4, 4, 1 )] void main( uint3 id : SV_DispatchThreadID ) "
                 "{ list[id.y * 4 + id.x] = id.x + 10 * id.y; map[id.xy] = float4( 0, 1, 0, 1 ); }",
            "cs_5_0" );
    const auto list = device->CreateResource( { .width = 64 } );
    const auto read = device->CreateResource( { .heap = Heap::Readback, .width = 64 } );
    Submit( SetPipeline{ device->AddPipeline( std::move( pipeline ) ) },
        Bind{ Stage::Compute, Register::Unordered, 0, Descriptor::Buffer( list->GetAddress() ) },
        Bind{ Stage::Compute, Register::Unordered, 1, View( *target ) }, Dispatch{ { 1, 1, 1 } },
        CopyBytes{ read->GetAddress(), list->GetAddress(), 64 } );
    EXPECT_THAT( Read( *target ), Each( 0xFF00FF00 ) );
    EXPECT_EQ( reinterpret_cast<const unsigned*>( read->GetBytes() )[6], 12u );
}

TEST_F( Draws, ReadBuffersThatTellNoFormatAsFourFloats )
{
    constexpr std::array cColours{ 0.0f, 0.0f, 0.0f, 0.0f, 0.0f, 1.0f, 0.0f, 1.0f };
    const auto list = device->CreateResource( { .width = sizeof( cColours ) } );
    std::memcpy( list->GetBytes(), cColours.data(), sizeof( cColours ) );
    Submit( Paint( "Buffer<float4> list; float4 main() : SV_Target { return list[1]; }" ),
        Bind{ Stage::Pixel, Register::Read, 0, Descriptor::Buffer( list->GetAddress() ) }, cDraw );
    EXPECT_THAT( Read( *target ), Each( 0xFF00FF00 ) );
}

TEST_F( Draws, ALostDeviceOfVulkanIsALostCard )
{
    EXPECT_FALSE( Vulkan::Check( VK_ERROR_DEVICE_LOST, "vkQueueSubmit2" ) );
    EXPECT_TRUE( machine.cards[0].lost );
    EXPECT_THAT( machine.TakeComplaints(), ElementsAre( testing::HasSubstr( "vkQueueSubmit2" ) ) );
}
