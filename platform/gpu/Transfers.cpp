#include <platform/gpu/Transfers.h>

#include <algorithm>
#include <cstring>

#include <platform/win32/Host.h>

namespace Gpu
{
namespace
{

/// Rows of blocks in memory.
struct Rows
{
    std::byte* first = nullptr;
    std::uint64_t pitch = 0;
    std::uint64_t slicePitch = 0;

    std::byte* At( std::uint64_t row, std::uint64_t slice = 0 ) const
    {
        return first + row * pitch + slice * slicePitch;
    }
};

Rows GetRows( const Resource& texture, unsigned subresource )
{
    const Subresource& level = texture.subresources[subresource];
    return { texture.GetBytes() + level.offset, level.rowPitch, level.GetSlicePitch() };
}

/// Where so many bytes of so many rows and slices lie from a place on; no `first` when they do not fit.
Rows Locate( const Resource& resource, const Place& place, Block block, std::uint64_t bytes, unsigned rows,
    unsigned slices )
{
    const std::uint64_t left = place.x / block.edge * block.bytes;
    const unsigned top = place.y / block.edge;
    Rows result;
    if ( resource.IsBuffer() )
    {
        const std::uint64_t end = place.offset + std::uint64_t( place.z + slices - 1 ) * place.slicePitch +
                                  std::uint64_t( top + rows - 1 ) * place.rowPitch + left + bytes;
        if ( end > resource.GetSize() )
            return {};
        result = { resource.GetBytes() + place.offset, place.rowPitch, place.slicePitch };
    }
    else
    {
        if ( place.subresource >= resource.subresources.size() ||
             GetBlock( resource.description.format ).bytes != block.bytes )
            return {};
        const Subresource& level = resource.subresources[place.subresource];
        if ( left + bytes > level.rowBytes || top + rows > level.rows || place.z + slices > level.depth )
            return {};
        result = GetRows( resource, place.subresource );
    }
    result.first = result.At( top, place.z ) + left;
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
    std::byte* to = access.UseBytes( command.to, command.size, CopyDestination, "copy" );
    const std::byte* from = access.UseBytes( command.from, command.size, CopySource, "copy" );
    if ( to && from )
        std::memmove( to, from, command.size );
}

void Run( const Commands::CopyTexels& command, Access& access )
{
    const Resource* to = access.Use( access.Find( command.to.resource, "copy" ), CopyDestination, "copy" );
    const Resource* from = access.Use( access.Find( command.from.resource, "copy" ), CopySource, "copy" );
    if ( !to || !from || command.width == 0 || command.height == 0 || command.depth == 0 )
        return;
    const Block block = GetBlock( ( to->IsBuffer() ? from : to )->description.format );
    const std::uint64_t bytes = AlignUp( command.width, block.edge ) / block.edge * block.bytes;
    const auto rows = unsigned( AlignUp( command.height, block.edge ) / block.edge );
    const Rows target = Locate( *to, command.to, block, bytes, rows, command.depth );
    const Rows source = Locate( *from, command.from, block, bytes, rows, command.depth );
    if ( !target.first || !source.first )
        return access.Complain(
            "copy", "the box does not fit '" + ( target.first ? from : to )->name + '\'' );
    for ( unsigned slice = 0; slice < command.depth; ++slice )
        for ( unsigned row = 0; row < rows; ++row )
            std::memmove( target.At( row, slice ), source.At( row, slice ), bytes );
}

void Run( const Commands::Clear& command, Access& access )
{
    const Descriptor& view = command.view;
    if ( view.kind != Descriptor::OfTexture || view.readOnly || !HasColours( view.format ) )
        return access.Complain( "clear", "the descriptor is no view that can be written" );
    const Resource* texture = access.Use( access.Find( view.texture, "clear" ), command.state, "clear" );
    if ( !texture )
        return;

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
    for ( unsigned index = 0; index < texture->subresources.size(); ++index )
        if ( ( index + 1 ) % texture->description.levels != 0 )
            Halve( *texture, index );
}

void Run( const Commands::Present& command, Access& access )
{
    const Resource* texture = access.Use( access.Find( command.texture, "present" ), Common, "present" );
    Win32::Host& host = Win32::GetHost();
    const std::lock_guard lock( host.mutex );
    const auto window = host.windows.find( command.window );
    if ( !texture || window == host.windows.end() )
        return;

    // The picture is stretched over the window. Most of it is of one colour, so equal neighbours are not converted again.
    const Win32::RECT area = window->second.GetClientArea();
    const Subresource& picture = texture->subresources[0];
    const DXGI_FORMAT format = texture->description.format;
    const unsigned size = GetBlock( format ).bytes;
    const int left = std::max( area.left, 0 );
    const int right = std::min( area.right, host.screen.width );
    const std::byte* lastRow = nullptr;
    for ( int y = std::max( area.top, 0 ); y < std::min( area.bottom, host.screen.height ) && left < right;
          ++y )
    {
        const std::byte* row =
            GetRows( *texture, 0 )
                .At( std::uint64_t( y - area.top ) * picture.height / unsigned( area.bottom - area.top ) );
        std::uint32_t* const pixels = &host.screen.At( 0, y );
        if ( lastRow && std::memcmp( row, lastRow, picture.rowBytes ) == 0 )
        {
            std::copy_n( &host.screen.At( left, y - 1 ), right - left, pixels + left );
            continue;
        }
        lastRow = row;
        const std::byte* last = nullptr;
        std::uint32_t pixel = 0;
        for ( int x = left; x < right; ++x )
        {
            const std::byte* texel = row + std::uint64_t( x - area.left ) * picture.width /
                                               unsigned( area.right - area.left ) * size;
            if ( !last || std::memcmp( texel, last, size ) != 0 )
                WriteTexel( DXGI_FORMAT_B8G8R8X8_UNORM, ReadTexel( format, texel ),
                    reinterpret_cast<std::byte*>( &pixel ) );
            last = texel;
            pixels[x] = pixel;
        }
    }
}

} // namespace Gpu
