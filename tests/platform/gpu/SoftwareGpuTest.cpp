#include <gmock/gmock.h>

#include <platform/gpu/Machine.h>
#include <platform/gpu/Queue.h>
#include <platform/gpu/Work.h>

using namespace Gpu;
using namespace Gpu::Commands;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

namespace
{

struct SoftwareGpu : testing::Test
{
    static Card& ResetMachine()
    {
        GetMachine().Reset();
        return GetMachine().cards[0];
    }

    ~SoftwareGpu() override { EXPECT_THAT( Complaints(), IsEmpty() ); }

    template<class... Command>
    void Submit( const Command&... commands )
    {
        const auto list = std::make_shared<CommandList>();
        ( list->Add( commands ), ... );
        queue.Submit( { &list, 1 } );
    }

    std::vector<std::string> Complaints()
    {
        machine.Finish();
        return machine.TakeComplaints();
    }

    std::shared_ptr<Resource> MakeTexture(
        DXGI_FORMAT format, unsigned edge, State state, unsigned levels = 1 )
    {
        return device->CreateResource(
            { .shape = Shape::Texture2D, .format = format, .width = edge, .height = edge, .levels = levels },
            state );
    }

    static Descriptor View( const Resource& texture )
    {
        return { .kind = Descriptor::OfTexture, .format = texture.description.format, .texture = texture.id };
    }

    Machine& machine = GetMachine();
    Card& card = ResetMachine();
    std::shared_ptr<Device> device = std::make_shared<Device>( card, Device::CallerKeepsOrder );
    Queue queue{ device, Queue::Drawing };
};

} // namespace

TEST( Formats, WriteColoursAsCardsDo )
{
    const std::pair<DXGI_FORMAT, std::uint64_t> cases[] = { { DXGI_FORMAT_R8G8B8A8_UNORM, 0xFF0080FF },
        { DXGI_FORMAT_B8G8R8A8_UNORM, 0xFFFF8000 }, { DXGI_FORMAT_R10G10B10A2_UNORM, 0xC00803FF },
        { DXGI_FORMAT_R16G16B16A16_FLOAT, 0x3C00000038003C00 }, { DXGI_FORMAT_R11G11B10_FLOAT, 0x001C03C0 },
        { DXGI_FORMAT_B5G6R5_UNORM, 0xFC00 }, { DXGI_FORMAT_R32_FLOAT, 0x3F800000 } };
    for ( const auto& [format, expected] : cases )
    {
        std::uint64_t texel = 0;
        WriteTexel( format, { 1, 0.5f, 0, 1 }, reinterpret_cast<std::byte*>( &texel ) );
        EXPECT_EQ( texel, expected ) << format;
        EXPECT_EQ( ReadTexel( format, reinterpret_cast<std::byte*>( &texel ) )[0], 1 ) << format;
    }
}

TEST_F( SoftwareGpu, ClearsDepthAndStencilEachByItself )
{
    const auto depth = MakeTexture( DXGI_FORMAT_D24_UNORM_S8_UINT, 2, DepthWrite );
    Submit(
        Clear{ View( *depth ), { 1, 7 }, 3, DepthWrite }, Clear{ View( *depth ), { 0, 9 }, 2, DepthWrite } );
    machine.Finish();
    EXPECT_EQ( reinterpret_cast<const std::uint32_t*>( depth->GetBytes() )[3], 0x09FFFFFFu );
}

TEST_F( SoftwareGpu, AveragesMipsAndRefusesABoxThatDoesNotFit )
{
    const auto texture = MakeTexture( DXGI_FORMAT_R8_UNORM, 2, Common, 2 );
    std::memcpy( texture->GetBytes(), "\x10\x20\x30\x40", 4 );
    const auto other = MakeTexture( DXGI_FORMAT_R8_UNORM, 2, Common );
    Submit( GenerateMips{ texture->id }, CopyTexels{ { other->id, 0, 1, 1 }, { texture->id, 1 }, 1, 1, 1 },
        CopyTexels{ { other->id, 0, 1, 1 }, { texture->id }, 2, 2, 1 } );
    EXPECT_THAT( Complaints(), ElementsAre( HasSubstr( "does not fit" ) ) );
    EXPECT_EQ( other->GetBytes()[3], std::byte( 0x28 ) );
}

TEST_F( SoftwareGpu, BuffersFallBackAfterASubmissionAndTexturesDoNot )
{
    const auto buffer = device->CreateResource( { .width = 4 } );
    const auto texture = MakeTexture( DXGI_FORMAT_R8_UNORM, 1, Common );
    device->SetName( *texture, "map" );
    for ( int round = 0; round < 2; ++round )
        Submit( Transition{ buffer->id, Common, UnorderedAccess },
            Transition{ texture->id, Common, RenderTarget } );
    EXPECT_THAT( Complaints(), ElementsAre( "barrier: 'map' is in state 0x4 instead of 0x0" ) );
}

TEST_F( SoftwareGpu, ComplainsOfWhatIsFreedEvictedOrInTheWrongState )
{
    machine.SetPace( Pace::Held );
    auto freed = MakeTexture( DXGI_FORMAT_R8_UNORM, 4, RenderTarget );
    const auto evicted = MakeTexture( DXGI_FORMAT_R8_UNORM, 4, RenderTarget );
    const auto unready = MakeTexture( DXGI_FORMAT_R8_UNORM, 4, Common );
    for ( const auto& texture : { freed, evicted, unready } )
        Submit( Clear{ View( *texture ), {}, 0xF, RenderTarget } );
    freed.reset();
    device->SetResident( *evicted, false );
    EXPECT_EQ( card.localUsage, 16u );
    EXPECT_THAT( Complaints(), ElementsAre( HasSubstr( "freed while in use" ), HasSubstr( "evicted" ),
                                   HasSubstr( "instead of 0x4" ) ) );
}

TEST_F( SoftwareGpu, RunsAtThePaceThatATestSets )
{
    const auto fence = std::make_shared<Fence>( card, 0 );
    machine.SetPace( Pace::Held );
    for ( int value = 1; value <= 5; ++value )
    {
        Submit();
        queue.Signal( fence, value );
    }
    machine.LetThrough( 2 );
    EXPECT_EQ( fence->GetValue(), 2u );

    machine.SetPace( Pace::OnDemand );
    fence->Wait( 3 );
    machine.LetThrough( 0 );
    EXPECT_EQ( fence->GetValue(), 3u );

    machine.SetPace( Pace::Held );
    const Win32::HANDLE event = Win32::CreateEventW( nullptr, false, false, nullptr );
    fence->SetEventAt( 5, event );
    EXPECT_EQ( Win32::WaitForSingleObjectEx( event, 1, false ), Win32::WAIT_TIMEOUT );
    machine.Lose( card );
    EXPECT_EQ( Win32::WaitForSingleObjectEx( event, Win32::INFINITE, false ), Win32::WAIT_OBJECT_0 );
    EXPECT_EQ( fence->GetValue(), ~std::uint64_t() );
    Win32::CloseHandle( event );
}

TEST_F( SoftwareGpu, FindsInstancesOfWhatWasNeverBuilt )
{
    const auto structures = device->CreateResource( { .width = 1024 }, AccelerationStructure );
    const auto scratch = device->CreateResource( { .width = 256 } );
    const auto input = device->CreateResource( { .width = 128 } );
    const Address built = structures->GetAddress();
    auto* const instances = reinterpret_cast<Address*>( input->GetBytes() );
    instances[7] = built;
    instances[15] = built + 256;
    Submit( Build{ false, 0, built, 0, scratch->GetAddress(), { input->GetAddress(), 36, 12 } },
        Build{ true, 0, built + 512, 0, scratch->GetAddress(), { input->GetAddress(), 128, 64 } } );
    EXPECT_THAT( Complaints(), ElementsAre( "instance: the acceleration structure has not been built" ) );
}
