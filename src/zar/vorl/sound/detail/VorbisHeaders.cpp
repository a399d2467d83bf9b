#include <vorl/sound/detail/VorbisHeaders.h>

#include <algorithm>
#include <map>
#include <span>

#include <ogg/ogg.h>

#include <vorl/io/SeekableStream.h>

namespace Vorl
{

namespace
{

constexpr int cHeaderPackets = 3;
constexpr long cBytesAtOnce = 16384;

/// Codebooks begin anywhere, on any bit: with this mark in 24 bits, and then their dimension in 16.
bool HasEmptyCodebook( std::span<const unsigned char> packet )
{
    constexpr std::uint64_t cMark = 0x564342;
    std::uint64_t lastBits = 0;
    for ( const unsigned char byte : packet )
        for ( int bit = 0; bit < 8; ++bit )
            if ( lastBits = lastBits >> 1 | std::uint64_t( byte >> bit & 1 ) << 39; lastBits == cMark )
                return true;
    return false;
}

/// The first packets of one of the streams that an Ogg file consists of.
struct Headers
{
    explicit Headers( int serial ) { ogg_stream_init( &stream, serial ); }

    ~Headers() { ogg_stream_clear( &stream ); }

    Headers( const Headers& ) = delete;

    bool AreSafe( ogg_page& page )
    {
        ogg_stream_pagein( &stream, &page );
        ogg_packet packet;
        for ( int found; count < cHeaderPackets && ( found = ogg_stream_packetout( &stream, &packet ) ) != 0;
              ++count )
            if ( found > 0 &&
                 HasEmptyCodebook( { packet.packet, std::size_t( packet.bytes ) } ) ) // else one is lost
                return false;
        return true;
    }

    ogg_stream_state stream;
    int count = 0;
};

} // namespace

bool AreVorbisHeadersSafe( SeekableStream& file )
{
    ogg_sync_state sync;
    ogg_sync_init( &sync );
    std::map<int, Headers> open;
    bool areSafe = true;
    for ( long read = 1; areSafe && read > 0; )
    {
        read = long( file.Read( ogg_sync_buffer( &sync, cBytesAtOnce ), cBytesAtOnce ) );
        ogg_sync_wrote( &sync, std::max( read, 0l ) );
        ogg_page page;
        for ( int found; areSafe && ( found = ogg_sync_pageout( &sync, &page ) ) != 0; )
        {
            if ( found < 0 ) // it has passed over what is no page
                continue;
            const int serial = ogg_page_serialno( &page );
            if ( ogg_page_bos( &page ) )
            {
                open.erase( serial );
                open.try_emplace( serial, serial );
            }
            const auto headers = open.find( serial );
            if ( headers == open.end() )
                continue;
            areSafe = headers->second.AreSafe( page );
            if ( headers->second.count == cHeaderPackets )
                open.erase( headers );
        }
    }
    ogg_sync_clear( &sync );
    file.Seek( 0, SeekOrigin::Start );
    return areSafe;
}

} // namespace Vorl
