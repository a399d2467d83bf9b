#include <platform/video/PixelPacking.h>

#include <cstddef>
#include <cstring>

namespace Theora
{

namespace
{

constexpr int cTexelSize = 4;
constexpr std::uint8_t cSpare = 0xFF;
constexpr int cRun = 16;

using Bytes = std::uint8_t __attribute__( ( vector_size( cRun ) ) );
using Pairs = std::uint16_t __attribute__( ( vector_size( cRun ) ) );

/// The first, or the second, halves of two runs, taking turns.
template<int Half>
Bytes Interleave( Bytes a, Bytes b )
{
    constexpr int i = Half * 8;
    return __builtin_shufflevector( a, b, i, i + 16, i + 1, i + 17, i + 2, i + 18, i + 3, i + 19, i + 4,
        i + 20, i + 5, i + 21, i + 6, i + 22, i + 7, i + 23 );
}

/// Eight texels from their pairs of bytes.
void Store( std::uint8_t* texels, Bytes yu, Bytes vx )
{
    const Pairs first = __builtin_shufflevector( Pairs( yu ), Pairs( vx ), 0, 8, 1, 9, 2, 10, 3, 11 );
    const Pairs second = __builtin_shufflevector( Pairs( yu ), Pairs( vx ), 4, 12, 5, 13, 6, 14, 7, 15 );
    std::memcpy( texels, &first, cRun );
    std::memcpy( texels + cRun, &second, cRun );
}

/// One sample for each texel of a run.
template<int Shift>
Bytes Load( const std::uint8_t* samples )
{
    if constexpr ( Shift == 0 )
    {
        Bytes run;
        std::memcpy( &run, samples, cRun );
        return run;
    }
    using Halves = std::uint64_t __attribute__( ( vector_size( cRun ) ) );
    std::uint64_t half;
    std::memcpy( &half, samples, sizeof( half ) );
    const Bytes run = Bytes( Halves{ half, 0 } );
    return Interleave<0>( run, run );
}

/// The columns from `x` up to `end`. With a shift of 1, two of them share their colour.
template<int Shift>
void PackRow( const std::uint8_t* y, const std::uint8_t* u, const std::uint8_t* v, int x, int end,
    std::uint8_t* texels )
{
    const auto packOne = [&]
    {
        const std::uint8_t texel[] = { y[x], u[x >> Shift], v[x >> Shift], cSpare };
        std::memcpy( texels, texel, cTexelSize );
        texels += cTexelSize;
    };
    for ( ; x < end && x % 2 != 0; ++x )
        packOne();
    for ( const Bytes spare = Bytes{} + cSpare; x + cRun <= end; x += cRun, texels += cRun * cTexelSize )
    {
        const Bytes ys = Load<0>( y + x );
        const Bytes us = Load<Shift>( u + ( x >> Shift ) );
        const Bytes vs = Load<Shift>( v + ( x >> Shift ) );
        Store( texels, Interleave<0>( ys, us ), Interleave<0>( vs, spare ) );
        Store( texels + 2 * cRun, Interleave<1>( ys, us ), Interleave<1>( vs, spare ) );
    }
    for ( ; x < end; ++x )
        packOne();
}

} // namespace

void PackPicture( const th_info& info, const th_ycbcr_buffer planes, std::uint8_t* texels, int stride )
{
    const auto packRow = info.pixel_fmt == TH_PF_444 ? PackRow<0> : PackRow<1>;
    const int rowShift = info.pixel_fmt == TH_PF_420 ? 1 : 0;
    const auto getRow = [&]( int plane, std::ptrdiff_t row )
    { return planes[plane].data + row * planes[plane].stride; };
    for ( std::uint32_t row = info.pic_y; row < info.pic_y + info.pic_height;
          ++row, texels += stride * cTexelSize )
        packRow( getRow( 0, row ), getRow( 1, row >> rowShift ), getRow( 2, row >> rowShift ),
            int( info.pic_x ), int( info.pic_x + info.pic_width ), texels );
}

} // namespace Theora
