#include <platform/gpu/Transfers.h>

#include <algorithm>
#include <cstring>

#include <platform/gpu/Presentation.h>
#include <platform/gpu/vulkan/Copies.h>
#include <platform/gpu/vulkan/Memory.h>
#include <platform/gpu/vulkan/View.h>

namespace Gpu
{
namespace
{

// What lives here and what Vulkan is done with is worked on at once. The rest is Vulkan's.

/// Rows of blocks in memory.
struct Rows
{
    std::byte* At( std::uint64_t row, std::uint64_t slice = 0 ) const
    {
        return first + row * pitch + slice * slicePitch;
    }

    std::byte* first = nullptr;
    std::uint64_t pitch = 0;
    std::uint64_t slicePitch = 0;
};

Rows GetRows( const Resource& texture, unsigned subresource )
{
    const Subresource& level = texture.subresources[subresource];
    return { texture.GetBytes() + level.offset, level.rowPitch, level.GetSlicePitch() };
}

/// A box of so many bytes, rows and slices.
struct Size
{
    std::uint64_t bytes;
    unsigned rows;
    unsigned slices;
};

bool Fits( const Resource& resource, const Place& place, Block block, const Size& size )
{
    const std::uint64_t right = place.x / block.edge * block.bytes + size.bytes;
    const unsigned bottom = place.y / block.edge + size.rows;
    const unsigned back = place.z + size.slices;
    if ( resource.IsBuffer() )
        return place.offset + std::uint64_t( back - 1 ) * place.slicePitch +
                   std::uint64_t( bottom - 1 ) * place.rowPitch + right <=
               resource.GetSize();
    if ( place.subresource >= resource.subresources.size() ||
         GetBlock( resource.description.format ).bytes != block.bytes )
        return false;
    const Subresource& level = resource.subresources[place.subresource];
    return right <= level.rowBytes && bottom <= level.rows && back <= level.depth;
}

/// Where a box begins that fits.
Rows Locate( const Resource& resource, const Place& place, Block block )
{
    Rows result = resource.IsBuffer()
                      ? Rows{ resource.GetBytes() + place.offset, place.rowPitch, place.slicePitch }
                      : GetRows( resource, place.subresource );
    result.first = result.At( place.y / block.edge, place.z ) + place.x / block.edge * block.bytes;
    return result;
}

/// Each texel becomes the mean of the eight that it stands for; where an edge is 1 long, they count twice.
void Halve( const Resource& texture, unsigned from )
{
    const DXGI_FORMAT format = texture.description.format;
    const unsigned size = GetBlock( format ).bytes;
    const Subresource& large = texture.subresources[from];
    const Subresource& small = texture.subresources[from + 1];
    const Rows source = GetRows( texture, from );
    const Rows target = GetRows( texture, from + 1 );
    for ( unsigned z = 0; z < small.depth; ++z )
        for ( unsigned y = 0; y < small.height; ++y )
            for ( unsigned x = 0; x < small.width; ++x )
            {
                Colour mean{};
                for ( unsigned corner = 0; corner < 8; ++corner )
                {
                    const auto pick = [corner]( unsigned place, unsigned axis, unsigned edge )
                    { return std::min( 2 * place + ( corner >> axis & 1 ), edge - 1 ); };
                    const Colour colour = ReadTexel(
                        format, source.At( pick( y, 1, large.height ), pick( z, 2, large.depth ) ) +
                                    pick( x, 0, large.width ) * size );
                    std::ranges::transform( mean, colour, mean.begin(),
                        []( float sum, float value ) { return sum + value / 8; } );
                }
                WriteTexel( format, mean, target.At( y, z ) + x * size );
            }
}

} // namespace

void Run( const Commands::Transition& command, Access& access )
{
    access.Transition( command.resource, command.before, command.after );
}

void Run( const Commands::OrderWrites& command, Access& access )
{
    if ( command.resource )
        access.Find( command.resource, "barrier" );
    ++access.GetCard().writeBarriers;
}

void Run( const Commands::CopyBytes& command, Access& access )
{
    const Resource* to =
        access.Use( access.FindAt( command.to, command.size, "copy" ), CopyDestination, "copy" );
    const Resource* from =
        access.Use( access.FindAt( command.from, command.size, "copy" ), CopySource, "copy" );
    if ( !to || !from || command.size == 0 )
        return;
    const Vulkan::Stream& stream = Vulkan::GetStream();
    if ( stream.IsIdle( to->contents.memory->used ) && stream.IsReadable( from->contents.memory->used ) )
        std::memmove( to->GetBytesAt( command.to ), from->GetBytesAt( command.from ), command.size );
    else
        Vulkan::CopyBytes( *to, command.to, *from, command.from, command.size );
}

void Run( const Commands::CopyTexels& command, Access& access )
{
    const Resource* to = access.Use( access.Find( command.to.resource, "copy" ), CopyDestination, "copy" );
    const Resource* from = access.Use( access.Find( command.from.resource, "copy" ), CopySource, "copy" );
    if ( !to || !from || command.width == 0 || command.height == 0 || command.depth == 0 )
        return;
    const Block block = GetBlock( ( to->IsBuffer() ? from : to )->description.format );
    const Size size{ AlignUp( command.width, block.edge ) / block.edge * block.bytes,
        unsigned( AlignUp( command.height, block.edge ) / block.edge ), command.depth };
    const bool hasRoom = Fits( *to, command.to, block, size );
    if ( !hasRoom || !Fits( *from, command.from, block, size ) )
        return access.Complain( "copy", "the box does not fit '" + ( hasRoom ? from : to )->name + '\'' );
    if ( ( to->contents.image || from->contents.image ) && Vulkan::CopyTexels( *to, *from, command ) )
        return;

    const Rows target = Locate( *to, command.to, block );
    const Rows source = Locate( *from, command.from, block );
    const Vulkan::Used& used = to->contents.memory->used;
    Vulkan::GetStream().Wait(
        std::max( { used.lastRead, used.lastWrite, from->contents.memory->used.lastWrite } ) );
    // A large picture takes longer than a frame.
    access.CallUnlocked(
        [&, held = std::array{ to->contents.memory, from->contents.memory }]
        {
            for ( unsigned slice = 0; slice < size.slices; ++slice )
                for ( unsigned row = 0; row < size.rows; ++row )
                    std::memmove( target.At( row, slice ), source.At( row, slice ), size.bytes );
        } );
}

void Run( const Commands::ExchangeContents& command, Access& access )
{
    const Resource* one = access.Find( command.one, "exchange" );
    const Resource* other = access.Find( command.other, "exchange" );
    if ( one && other )
        std::swap( one->contents.memory, other->contents.memory );
}

void Run( const Commands::Clear& command, Access& access )
{
    const Descriptor& view = command.view;
    if ( view.kind != Descriptor::OfTexture || view.readOnly || !HasColours( view.format ) )
        return access.Complain( "clear", "the descriptor is no view that can be written" );
    const Resource* texture = access.Use( access.Find( view.texture, "clear" ), command.state, "clear" );
    if ( !texture )
        return;
    if ( texture->contents.image )
        return Vulkan::Clear( *texture, command );

    // What to keep of each byte of a texel, and what to add.
    const unsigned size = GetBlock( view.format ).bytes;
    std::array<std::byte, 16> zeros{}, ones;
    ones.fill( std::byte( 0xFF ) );
    WriteTexel( view.format, command.colour, zeros.data(), command.channels );
    WriteTexel( view.format, command.colour, ones.data(), command.channels );
    const bool whole = std::memcmp( zeros.data(), ones.data(), size ) == 0;

    const bool volume = texture->description.shape == Shape::Texture3D;
    for ( unsigned slice = view.firstSlice; slice < view.firstSlice + view.slices; ++slice )
    {
        const unsigned index = ( volume ? 0 : slice * texture->description.levels ) + view.firstLevel;
        const Subresource& level = texture->subresources[index];
        const Rows rows = GetRows( *texture, index );
        std::byte* const first = rows.At( 0, volume ? slice : 0 );
        for ( unsigned row = 0; row < level.rows; ++row )
        {
            std::byte* const bytes = first + row * rows.pitch;
            if ( whole && row > 0 )
                std::memcpy( bytes, first, level.rowBytes );
            else
                for ( std::uint64_t at = 0; at < level.rowBytes; ++at )
                    bytes[at] = ( bytes[at] & ones[at % size] ) | zeros[at % size];
        }
    }
}

void Run( const Commands::Discard& command, Access& access )
{
    Resource* resource = access.Find( command.resource, "discard" );
    if ( !resource || command.subresource >= resource->subresources.size() )
        return;
    if ( !resource->IsBuffer() )
        access.Use( resource,
            resource->state == DepthWrite || resource->state == UnorderedAccess ? resource->state
                                                                                : RenderTarget,
            "discard" );
    if ( resource->contents.image )
        return; // a card may leave them as they are
    const Subresource& part = resource->subresources[command.subresource];
    std::memset( resource->GetBytes() + part.offset, int( cDiscarded ), part.GetSize() );
}

void Run( const Commands::GenerateMips& command, Access& access )
{
    const Resource* texture = access.Find( command.texture, "mips" );
    if ( !texture )
        return;
    if ( !HasColours( texture->description.format ) )
        return access.Complain( "mips", "the format of '" + texture->name + "' cannot be filtered" );
    if ( texture->contents.image )
        return Vulkan::GenerateMips( *texture );
    for ( unsigned index = 0; index < texture->subresources.size(); ++index )
        if ( ( index + 1 ) % texture->description.levels != 0 )
            Halve( *texture, index );
}

void Run( const Commands::Present& command, Access& access )
{
    const Resource* texture = access.Use( access.Find( command.texture, "present" ), Common, "present" );
    if ( !texture )
        return;
    if ( const auto view = Vulkan::FindView( command.window ); view && Vulkan::StartContext() )
    {
        if ( auto copy = view->Copy( *texture ) )
            access.CallWhenDone( [view, copy, command] { view->Show( copy, command ); } );
        if ( !view->IsCopyDue() )
            return;
    }
    const Subresource& level = texture->subresources[0];
    Picture picture{ texture->description.format, level.width, level.height, texture->contents.memory };
    if ( picture.memory )
        return Show( command.window, picture );
    picture.memory = Vulkan::CopyOut( *texture );
    access.CallWhenDone( [window = command.window, picture] { Show( window, picture ); } );
}

} // namespace Gpu
