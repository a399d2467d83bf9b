#include <contrib/ogre/texture/BmpFile.h>

#include <algorithm>
#include <array>
#include <bit>
#include <cstdint>
#include <stdexcept>

#include <vorl/io/FileCursor.h>

namespace Vorl
{

namespace
{

constexpr std::uint64_t cHeader = 14;
constexpr std::uint64_t cCommonSize = 40;
constexpr std::uint64_t cMasks = cHeader + cCommonSize; ///< in the newer headers, or behind the common one
constexpr std::uint64_t cNewerSizes[] = { 52, 56, 108, 124 };

enum Packing : std::uint64_t
{
    Bytes = 1, ///< in runs
    HalfBytes,
    Masks
};

[[noreturn]] void Refuse()
{
    throw std::runtime_error( "its colours have other widths than 5, 6 or 8 bits" );
}

/// The codec takes the channels in this order, whatever the masks say.
void OrderChannels( std::string& bytes, std::uint64_t pixels, bool hasAlpha )
{
    constexpr unsigned cPlaces[] = { 2, 1, 0, 3 }; // of red, green, blue and alpha
    const FileCursor file( bytes );
    std::array<unsigned, 4> shifts{};
    for ( unsigned channel = 0; channel < ( hasAlpha ? 4 : 3 ); ++channel )
    {
        const auto mask = std::uint32_t( file.At( cMasks + 4 * channel ).Little( 4 ) );
        shifts[channel] = unsigned( std::countr_zero( mask ) );
        if ( std::uint64_t( mask ) != 0xFFull << shifts[channel] )
            Refuse();
    }
    for ( std::uint64_t place = pixels; place + 4 <= bytes.size(); place += 4 )
    {
        const auto texel = std::uint32_t( file.At( place ).Little( 4 ) );
        for ( unsigned channel = 0; channel < 4; ++channel )
            bytes[place + cPlaces[channel]] =
                channel < 3 || hasAlpha ? char( texel >> shifts[channel] ) : '\xFF';
    }
    for ( unsigned channel = 0; channel < 3; ++channel )
        for ( unsigned byte = 0; byte < 4; ++byte )
            bytes[cMasks + 4 * channel + byte] = byte == cPlaces[channel] ? '\xFF' : '\0';
}

/// The codec refuses a picture that ends behind the end of its last row, as most do.
void EndWithLastRow( std::string& bytes, std::uint64_t pixels, Packing packing )
{
    enum Command
    {
        EndOfRow,
        EndOfPicture,
        Jump
    };

    FileCursor file = FileCursor( bytes ).At( pixels );
    for ( std::uint64_t endOfRow = 0; !file.IsAtEnd(); )
    {
        const std::uint64_t place = file.GetPlace();
        const bool isRun = file.Byte() > 0;
        const std::uint64_t command = file.Byte();
        if ( isRun )
            continue;
        if ( command == EndOfRow )
            endOfRow = place;
        else if ( command == Jump )
            file.Skip( 2 );
        else if ( command != EndOfPicture ) // so many pixels follow, up to a whole pair of bytes
            file.Skip( ( packing == Bytes ? command + 1 : ( command + 3 ) / 2 ) / 2 * 2 );
        else
        {
            if ( endOfRow + 2 == place )
                bytes[endOfRow + 1] = EndOfPicture;
            return;
        }
    }
}

} // namespace

void SimplifyBmpFile( std::string& bytes )
{
    const FileCursor file( bytes );
    const std::uint64_t pixels = file.At( 10 ).Little( 4 );
    const std::uint64_t size = file.At( cHeader ).Little( 4 );
    if ( size < cCommonSize )
        return;
    const std::uint64_t bits = file.At( 28 ).Little( 2 );
    const auto packing = Packing( file.At( 30 ).Little( 4 ) );
    if ( std::ranges::count( cNewerSizes, size ) > 0 && pixels >= cHeader + size )
    {
        bytes[cHeader] = char( cCommonSize );
        if ( bits <= 8 ) // the palette moves up
            std::copy( bytes.begin() + cHeader + size, bytes.begin() + pixels, bytes.begin() + cMasks );
        else if ( packing == Masks && bits == 32 )
            OrderChannels( bytes, pixels, size >= cNewerSizes[1] && file.At( cMasks + 12 ).Little( 4 ) != 0 );
        else if ( packing == Masks && file.At( cMasks + 8 ).Little( 4 ) != 0x1F )
            Refuse();
    }
    if ( packing == Bytes || packing == HalfBytes )
        EndWithLastRow( bytes, pixels, packing );
}

} // namespace Vorl
