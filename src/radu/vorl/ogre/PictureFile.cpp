#include <vorl/ogre/PictureFile.h>

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <stdexcept>

#include <OgreString.h>

namespace Vorl
{

namespace
{

/// Goes through a file, and throws where it ends too soon.
class Cursor
{
public:
    explicit Cursor( std::string_view file )
        : m_file( file )
    {
    }

    std::uint64_t GetPlace() const { return m_place; }

    Cursor At( std::uint64_t place ) const { return Cursor( m_file ).Skip( place ); }

    Cursor& Skip( std::uint64_t count, std::uint64_t size = 1 )
    {
        if ( size != 0 && count > ( m_file.size() - m_place ) / size )
            throw std::runtime_error( "it is cut off" );
        m_place += count * size;
        return *this;
    }

    /// Answers how many bytes came before the mark.
    std::uint64_t SkipPast( char mark )
    {
        const std::uint64_t count = std::min( m_file.find( mark, m_place ), m_file.size() ) - m_place;
        Skip( count + 1 );
        return count;
    }

    /// A number of so many bytes, the lowest first.
    std::uint64_t Little( unsigned size )
    {
        std::uint64_t number = 0;
        for ( unsigned byte = 0; byte < size; ++byte )
            number |= Byte() << 8 * byte;
        return number;
    }

    std::uint64_t Big( unsigned size )
    {
        std::uint64_t number = 0;
        for ( unsigned byte = 0; byte < size; ++byte )
            number = number << 8 | Byte();
        return number;
    }

    std::uint64_t Byte() { return std::uint8_t( m_file[Skip( 1 ).m_place - 1] ); }

private:
    std::string_view m_file;
    std::uint64_t m_place = 0;
};

std::uint64_t ToBytes( std::uint64_t bits )
{
    return ( bits + 7 ) / 8;
}

void WalkBmp( Cursor file )
{
    const std::uint64_t pixels = file.At( 10 ).Little( 4 );
    const bool isOld = file.Skip( 14 ).Little( 4 ) == 12; // by the size of its header
    const std::uint64_t width = file.Little( isOld ? 2 : 4 );
    const std::uint64_t rows = std::llabs( std::int32_t( file.Little( isOld ? 2 : 4 ) ) );
    const std::uint64_t rowBytes = ToBytes( width * file.Skip( 2 ).Little( 2 ) );
    const std::uint64_t packing = isOld ? 0 : file.Little( 4 );
    if ( packing == 1 || packing == 2 ) // in runs, whose size follows
        file.At( pixels ).Skip( file.Little( 4 ) );
    else if ( rows > 0 )
        file.At( pixels ).Skip( rows - 1, ( rowBytes + 3 ) / 4 * 4 ).Skip( rowBytes );
}

void WalkTga( Cursor file )
{
    constexpr unsigned cInRuns = 0x8;   // in the kind
    constexpr unsigned cRepeats = 0x80; // in the first byte of a run
    const std::uint64_t commentBytes = file.Byte();
    const bool hasPalette = file.Byte() != 0;
    const bool isInRuns = file.Byte() & cInRuns;
    const std::uint64_t colours = file.Skip( 2 ).Little( 2 );
    const std::uint64_t colourBytes = ToBytes( file.Byte() );
    const std::uint64_t width = file.Skip( 4 ).Little( 2 );
    const std::uint64_t pixels = width * file.Little( 2 );
    const std::uint64_t pixelBytes = ToBytes( file.Byte() );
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
    constexpr unsigned cFirstRestart = 0xD0;
    constexpr unsigned cEnd = 0xD9;
    for ( std::uint64_t marker = 0; marker != cEnd; )
    {
        file.SkipPast( '\xFF' );
        do
            marker = file.Byte();
        while ( marker == 0xFF );
        if ( marker > 1 && ( marker < cFirstRestart || marker > cEnd ) ) // a length follows
            file.Skip( std::max<std::uint64_t>( file.Big( 2 ), 2 ) - 2 );
    }
}

void WalkPsd( Cursor file )
{
    const unsigned widening = file.Skip( 4 ).Big( 2 ) == 2 ? 2 : 1; // the large kind has longer lengths
    const std::uint64_t channels = file.Skip( 6 ).Big( 2 );
    const std::uint64_t rows = channels * file.Big( 4 );
    const std::uint64_t width = file.Big( 4 );
    const std::uint64_t rowBytes = ToBytes( width * file.Big( 2 ) );
    file.Skip( 2 );
    for ( const unsigned lengthBytes : { 4u, 4u, 4 * widening } ) // palette, resources, layers
        file.Skip( file.Big( lengthBytes ) );
    if ( file.Big( 2 ) == 0 )
        return void( file.Skip( rows, rowBytes ) );
    std::uint64_t packedBytes = 0;
    for ( std::uint64_t row = 0; row < rows; ++row )
        packedBytes += file.Big( 2 * widening );
    file.Skip( packedBytes );
}

void WalkExr( Cursor file )
{
    constexpr unsigned cTiled = 0x200;
    constexpr unsigned cSeveralParts = 0x1000;
    const std::uint64_t flags = file.Skip( 4 ).Little( 4 );
    const bool hasParts = flags & cSeveralParts;
    // A header is names, types and values up to an empty name; several end with an empty one.
    for ( bool more = true; more; )
        for ( more = false; file.SkipPast( 0 ) != 0; more = hasParts )
        {
            file.SkipPast( 0 );
            file.Skip( file.Little( 4 ) );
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

/// For the compressed formats of telephones, whose codecs believe every size that a file names.
void Refuse( Cursor )
{
    throw std::runtime_error( "its format is not supported" );
}

constexpr std::pair<std::string_view, void ( * )( Cursor )> cChecks[] = { { "bmp", WalkBmp },
    { "tga", WalkTga }, { "targa", WalkTga }, { "jpg", WalkJpeg }, { "jpeg", WalkJpeg }, { "psd", WalkPsd },
    { "exr", WalkExr }, { "ktx", Refuse }, { "pkm", Refuse }, { "astc", Refuse } };

} // namespace

void CheckPictureFile( std::string codec, std::string_view bytes )
{
    Ogre::StringUtil::toLowerCase( codec );
    for ( const auto& [name, check] : cChecks )
        if ( name == codec )
            check( Cursor( bytes ) );
}

} // namespace Vorl
