// Textures that live on the card.

#include <gmock/gmock.h>

#include <platform/gpu/Machine.h>
#include <platform/gpu/Queue.h>
#include <platform/gpu/vulkan/Stream.h>

using namespace Gpu;
using namespace Gpu::Commands;
using testing::ElementsAre;
using testing::IsEmpty;

namespace
{

struct TexturesOnTheCard : testing::Test
{
    static Card& ResetMachine()
    {
        GetMachine().Reset();
        return GetMachine().cards[0];
    }

    void SetUp() override { ASSERT_TRUE( Vulkan::StartContext() ); }

    void TearDown() override { EXPECT_THAT( GetMachine().TakeComplaints(), IsEmpty() ); }

    std::shared_ptr<Resource> Make( const ResourceDesc& description )
    {
        auto made = device->CreateResource( description );
        std::byte* const bytes = made->GetBytes();
        for ( std::uint64_t at = 0; at < made->GetSize(); ++at )
            bytes[at] = std::byte( at * 37 + at / 64 );
        return made;
    }

    static void Bring( const Resource& texture )
    {
        const std::lock_guard lock( Vulkan::GetStream().mutex );
        ASSERT_TRUE( Vulkan::BringToCard( texture ) );
    }

    static std::vector<std::byte> GetBytes( const Resource& resource )
    {
        return { resource.GetBytes(), resource.GetBytes() + resource.GetSize() };
    }

    template<class... Command>
    void Run( const Command&... commands )
    {
        const auto list = std::make_shared<CommandList>();
        ( list->Add( commands ), ... );
        queue.Submit( { &list, 1 } );
        GetMachine().Finish();
    }

    Card& card = ResetMachine();
    std::shared_ptr<Device> device = std::make_shared<Device>( card, Device::DriverKeepsOrder );
    Queue queue{ device, Queue::Drawing };
};

} // namespace

TEST_F( TexturesOnTheCard, KeepTheirBytes )
{
    const ResourceDesc cases[] = {
        { Shape::Texture2D, Heap::Card, DXGI_FORMAT_R8G8B8A8_UNORM_SRGB, 17, 9, 1, 2, 5 },
        { Shape::Texture2D, Heap::Card, DXGI_FORMAT_B5G6R5_UNORM, 5, 3 },
        { Shape::Texture2D, Heap::Card, DXGI_FORMAT_BC3_UNORM, 20, 12, 1, 6, 3 },
        { Shape::Texture3D, Heap::Card, DXGI_FORMAT_R16G16_UNORM, 8, 8, 6, 1, 4 },
        { Shape::Texture1D, Heap::Card, DXGI_FORMAT_R32_UINT, 19 },
        { Shape::Texture2D, Heap::Card, DXGI_FORMAT_D16_UNORM, 6, 6 },
        { Shape::Texture2D, Heap::Card, DXGI_FORMAT_D24_UNORM_S8_UINT, 7, 5 } };
    for ( const ResourceDesc& description : cases )
    {
        const auto texture = Make( description );
        const std::vector<std::byte> before = GetBytes( *texture );
        Bring( *texture );
        EXPECT_EQ( GetBytes( *texture ), before ) << description.format;
    }
}

/// What a queue does to textures is the same whether they live on the card or not.
TEST_F( TexturesOnTheCard, AreCopiedAndClearedAsOthers )
{
    const ResourceDesc picture{ Shape::Texture2D, Heap::Card, DXGI_FORMAT_B8G8R8A8_UNORM, 16, 16, 1, 2, 5 };
    const ResourceDesc staging{ Shape::Texture2D, Heap::Readback, DXGI_FORMAT_B8G8R8A8_UNORM, 16, 16 };
    const ResourceDesc blocks{ Shape::Texture2D, Heap::Card, DXGI_FORMAT_BC1_UNORM, 16, 16, 1, 1, 4 };
    std::vector<std::vector<std::byte>> results[2];
    for ( const bool onCard : { false, true } )
    {
        const auto one = Make( picture ), other = Make( picture ), read = Make( staging );
        const auto compressed = Make( blocks ), target = Make( blocks );
        const auto buffer = Make( { .width = 4096 } );
        if ( onCard )
            for ( const auto& texture : { one, other, compressed, target } )
                Bring( *texture );
        const auto view = [&]( const Resource& texture, unsigned level, unsigned slice )
        {
            return Descriptor{ .kind = Descriptor::OfTexture,
                .firstLevel = std::uint8_t( level ),
                .firstSlice = std::uint16_t( slice ),
                .format = texture.description.format,
                .texture = texture.id };
        };
        Run( Clear{ view( *one, 1, 1 ), { 1, 0.5f, 0, 1 }, 0xF, RenderTarget },
            CopyTexels{ { other->id, 6, 1, 2 }, { one->id, 6, 3, 3 }, 4, 5, 1 },
            CopyTexels{ { other->id, 0, 4, 4 }, { buffer->id, 0, 0, 1, 0, 256, 256 * 4, 512 }, 8, 3, 1 },
            CopyTexels{ { buffer->id, 0, 0, 0, 0, 256, 256 * 4, 2048 }, { other->id, 0, 0, 0 }, 16, 4, 1 },
            CopyTexels{ { read->id }, { other->id }, 16, 16, 1 },
            CopyTexels{ { target->id, 0, 4, 8 }, { compressed->id, 0, 8, 0 }, 8, 8, 1 },
            CopyTexels{ { target->id, 3 }, { compressed->id, 3 }, 4, 4, 1 },
            CopyBytes{ buffer->GetAddress(), buffer->GetAddress() + 2048, 64 } );
        for ( const auto& resource : { one, other, read, compressed, target, buffer } )
            results[onCard].push_back( GetBytes( *resource ) );
    }
    for ( std::size_t index = 0; index < results[0].size(); ++index )
        EXPECT_EQ( results[0][index], results[1][index] ) << index;
}

TEST_F( TexturesOnTheCard, ClearDepthAndStencilEachByItself )
{
    const auto depth = Make( { Shape::Texture2D, Heap::Card, DXGI_FORMAT_R24G8_TYPELESS, 4, 4 } );
    const Descriptor view{
        .kind = Descriptor::OfTexture, .format = DXGI_FORMAT_D24_UNORM_S8_UINT, .texture = depth->id };
    Bring( *depth );
    Run( Clear{ view, { 1, 7 }, 3, DepthWrite }, Clear{ view, { 0, 9 }, 2, DepthWrite } );
    EXPECT_EQ( reinterpret_cast<const std::uint32_t*>( depth->GetBytes() )[3], 0x09FFFFFFu );
}

TEST_F( TexturesOnTheCard, GetTheirMips )
{
    const auto texture =
        device->CreateResource( { Shape::Texture2D, Heap::Card, DXGI_FORMAT_R8_UNORM, 4, 4, 1, 1, 3 } );
    for ( int at = 0; at < 16; ++at )
        texture->GetBytes()[at] = std::byte( at % 4 < 2 ? 40 : 80 );
    Bring( *texture );
    Run( GenerateMips{ texture->id } );
    const auto* levels = reinterpret_cast<const std::uint8_t*>( texture->GetBytes() ) + 16;
    EXPECT_THAT( std::vector( levels, levels + 5 ), ElementsAre( 40, 80, 40, 80, 60 ) );
}
