#include <contrib/ogre/texture/PictureFile.h>

#include <algorithm>
#include <cstdint>
#include <cstdio>
#include <cstdlib>
#include <stdexcept>

#include <contrib/ogre/texture/TextureLevels.h>
#include <vorl/io/FileCursor.h>

namespace Vorl
{

namespace
{

using Cursor = FileCursor;

std::uint64_t ToBytes( std::uint64_t bits )
{
    return ( bits + 7 ) / 8;
}

/// Before a codec takes memory for it. A few bytes cannot hold a large picture, however well they are packed.
void RequireTextureSize( const Cursor& file, std::int64_t width, std::int64_t height )
{
    constexpr std::int64_t cMostPixelsInByte = 50'000;
    if ( std::min( width, height ) < 1 || std::max( width, height ) > TextureLayout::cMaxEdge )
        throw std::runtime_error( "no texture can have its size" );
    file.At( std::uint64_t( width * height / cMostPixelsInByte ) );
}

void WalkPng( Cursor file )
{
    const std::uint64_t width = file.Skip( 16 ).Big( 4 );
    RequireTextureSize( file, width, file.Big( 4 ) );
}

void WalkGif( Cursor file )
{
    const std::uint64_t width = file.Skip( 6 ).Little( 2 );
    RequireTextureSize( file, width, file.Little( 2 ) );
}

/// Lines up to an empty one, and then "-Y 70 +X 33".
void WalkHdr( Cursor file )
{
    while ( !file.SkipPast( '\n' ).empty() )
        ;
    int width = 0;
    int height = 0;
    std::sscanf( std::string( file.SkipPast( '\n' ) ).c_str(), "%*s %d %*s %d", &height, &width );
    RequireTextureSize( file, width, height );
}

void WalkBmp( Cursor file )
{
    const std::uint64_t pixels = file.At( 10 ).Little( 4 );
    const bool isOld = file.Skip( 14 ).Little( 4 ) == 12; // by the size of its header
    const std::uint64_t width = file.Little( isOld ? 2 : 4 );
    const std::uint64_t rows = std::llabs( std::int32_t( file.Little( isOld ? 2 : 4 ) ) );
    RequireTextureSize( file, width, rows );
    const std::uint64_t rowBytes = ToBytes( width * file.Skip( 2 ).Little( 2 ) );
    const std::uint64_t packing = isOld ? 0 : file.Little( 4 );
    if ( packing == 1 || packing == 2 ) // in runs, whose size follows
        file.At( pixels ).Skip( file.Little( 4 ) );
    else if ( rows > 0 )
        file.At( pixels ).Skip( rows - 1, ( rowBytes + 3 ) / 4 * 4 ).Skip( rowBytes );
}

void WalkTga( Cursor file )
{
    constexpr unsigned cGrey = 0x3; // in the kind, as the next
    constexpr unsigned cInRuns = 0x8;
    constexpr unsigned cRepeats = 0x80; // in the first byte of a run
    const std::uint64_t commentBytes = file.Byte();
    const bool hasPalette = file.Byte() != 0;
    const std::uint64_t kind = file.Byte();
    const bool isInRuns = kind & cInRuns;
    const std::uint64_t colours = file.Skip( 2 ).Little( 2 );
    const std::uint64_t colourBytes = ToBytes( file.Byte() );
    const std::uint64_t width = file.Skip( 4 ).Little( 2 );
    const std::uint64_t rows = file.Little( 2 );
    RequireTextureSize( file, width, rows );
    const std::uint64_t pixels = width * rows;
    const std::uint64_t pixelBytes = ToBytes( file.Byte() );
    if ( ( kind & cGrey ) == cGrey && pixelBytes > 1 )
        throw std::runtime_error( "it has greys with alpha: use colours, or a PNG file" );
    file.Skip( 1 + commentBytes ).Skip( hasPalette ? colours : 0, colourBytes );
    if ( !isInRuns )
        file.Skip( pixels, pixelBytes );
    for ( std::uint64_t done = 0; isInRuns && done < pixels; )
    {
        const std::uint64_t run = file.Byte();
        const std::uint64_t length = run % cRepeats + 1;
        file.Skip( run & cRepeats ? 1 : length, pixelBytes );
        done += length;
    }
}

void WalkJpeg( Cursor file )
{
    constexpr unsigned cFirstFrame = 0xC0; // with the size of the picture; three of the sixteen are others
    constexpr unsigned cTables[] = { 0xC4, 0xC8, 0xCC };
    constexpr unsigned cFirstRestart = 0xD0;
    constexpr unsigned cEnd = 0xD9;
    for ( std::uint64_t marker = 0; marker != cEnd; )
    {
        file.SkipPast( '\xFF' );
        do
            marker = file.Byte();
        while ( marker == 0xFF );
        if ( marker <= 1 || ( marker >= cFirstRestart && marker <= cEnd ) )
            continue;
        const std::uint64_t length = std::max<std::uint64_t>( file.Big( 2 ), 2 ) - 2;
        if ( marker >= cFirstFrame && marker < cFirstRestart && std::ranges::count( cTables, marker ) == 0 )
        {
            Cursor frame = file;
            const std::uint64_t rows = frame.Skip( 1 ).Big( 2 );
            RequireTextureSize( file, frame.Big( 2 ), rows );
        }
        file.Skip( length );
    }
}

/// Answers how many bytes they give.
std::uint64_t UnpackRuns( Cursor& file, std::uint64_t end )
{
    constexpr unsigned cNothing = 0x80; // as the first byte of a run; above it repeats one byte
    std::uint64_t bytes = 0;
    while ( file.GetPlace() < end )
        if ( const std::uint64_t run = file.Byte(); run > cNothing )
        {
            bytes += 2 * cNothing + 1 - run;
            file.Skip( 1 );
        }
        else if ( run < cNothing )
        {
            bytes += run + 1;
            file.Skip( run + 1 );
        }
    return bytes;
}

void WalkPsd( Cursor file )
{
    const unsigned widening = file.Skip( 4 ).Big( 2 ) == 2 ? 2 : 1; // the large kind has longer lengths
    const std::uint64_t channels = file.Skip( 6 ).Big( 2 );
    const std::uint64_t height = file.Big( 4 );
    const std::uint64_t width = file.Big( 4 );
    const std::uint64_t rows = channels * height;
    RequireTextureSize( file, width, height );
    const std::uint64_t rowBytes = ToBytes( width * file.Big( 2 ) );
    file.Skip( 2 );
    for ( const unsigned lengthBytes : { 4u, 4u, 4 * widening } ) // palette, resources, layers
        file.Skip( file.Big( lengthBytes ) );
    if ( file.Big( 2 ) == 0 )
        return void( file.Skip( rows, rowBytes ) );
    Cursor lengths = file;
    file.Skip( rows, 2 * widening );
    for ( std::uint64_t row = 0; row < rows; ++row )
    {
        const std::uint64_t end = file.GetPlace() + lengths.Big( 2 * widening );
        if ( UnpackRuns( file, end ) != rowBytes || file.GetPlace() != end )
            throw std::runtime_error( "its rows are not as long as it says" );
    }
}

/// The first and the last column and row.
void RequireWindow( Cursor file )
{
    std::int64_t corners[4];
    for ( std::int64_t& corner : corners )
        corner = std::int32_t( file.Little( 4 ) );
    RequireTextureSize( file, corners[2] - corners[0] + 1, corners[3] - corners[1] + 1 );
}

void WalkExr( Cursor file )
{
    constexpr unsigned cTiled = 0x200;
    constexpr unsigned cSeveralParts = 0x1000;
    const std::uint64_t flags = file.Skip( 4 ).Little( 4 );
    const bool hasParts = flags & cSeveralParts;
    // A header is names, types and values up to an empty name; several end with an empty one.
    for ( bool more = true; more; )
    {
        more = false;
        for ( std::string_view name; !( name = file.SkipPast( 0 ) ).empty(); more = hasParts )
        {
            file.SkipPast( 0 );
            const std::uint64_t size = file.Little( 4 );
            if ( name == "dataWindow" )
                RequireWindow( file );
            file.Skip( size );
        }
    }
    // The places of the chunks are listed up to the first of them. Each says where it belongs, and then its size.
    for ( std::uint64_t first = UINT64_MAX; file.GetPlace() < first; )
    {
        Cursor chunk = file.At( file.Little( 8 ) );
        first = std::min( first, chunk.GetPlace() );
        if ( !hasParts )
            chunk.Skip( chunk.Skip( flags & cTiled ? 16 : 4 ).Little( 4 ) );
    }
}

using Check = void ( * )( Cursor );

// The library has codecs for more, which believe every size that a file names. What a file holds tells its codec, not
// its name.
constexpr std::pair<std::string_view, Check> cChecks[] = { { "png", WalkPng }, { "gif", WalkGif },
    { "hdr", WalkHdr }, { "bmp", WalkBmp }, { "tga", WalkTga }, { "targa", WalkTga }, { "jpg", WalkJpeg },
    { "jpeg", WalkJpeg }, { "psd", WalkPsd }, { "exr", WalkExr } };

} // namespace

void CheckPictureFile( std::string_view codec, std::string_view bytes )
{
    const auto check = std::ranges::find( cChecks, codec, &std::pair<std::string_view, Check>::first );
    if ( check == std::end( cChecks ) )
        throw std::runtime_error( "its format is not supported" );
    check->second( Cursor( bytes ) );
}

bool LacksAlphaBits( std::string_view codec, std::string_view bytes )
{
    constexpr unsigned cBits = 16;
    constexpr unsigned cAlphaMaskEnd = 56; // in the header of a BMP file, which older ones end before
    const Cursor file( bytes );
    if ( codec == "tga" || codec == "targa" )
        return file.At( 16 ).Byte() == cBits && file.At( 17 ).Byte() % 16 == 0;
    if ( codec != "bmp" )
        return false;
    const std::uint64_t headerSize = file.At( 14 ).Little( 4 );
    return file.At( headerSize == 12 ? 24 : 28 ).Little( 2 ) == cBits &&
           ( headerSize < cAlphaMaskEnd || file.At( 66 ).Little( 4 ) == 0 );
}

} // namespace Vorl
