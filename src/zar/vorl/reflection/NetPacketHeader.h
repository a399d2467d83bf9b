#pragma once

#include <cstdint>

namespace Vorl
{

/// What every packet on the network begins with: 20 bytes, back to back.
struct NetPacketHeader
{
    std::uint32_t typeHash = 0;
    std::uint32_t size = 0;
    std::uint16_t flags = 0;
    std::uint16_t pckId = 0;
    std::uint16_t nextPckId = 0;
    std::uint16_t subConnId = 0;
    std::uint16_t channelId = 0;
    std::uint16_t dummy = 0;

    static void Describe( auto& type )
    {
        type.Field( "typeHash", &NetPacketHeader::typeHash );
        type.Field( "size", &NetPacketHeader::size );
        type.Field( "flags", &NetPacketHeader::flags );
        type.Field( "pckId", &NetPacketHeader::pckId );
        type.Field( "nextPckId", &NetPacketHeader::nextPckId );
        type.Field( "subConnId", &NetPacketHeader::subConnId );
        type.Field( "channelId", &NetPacketHeader::channelId );
        type.Field( "dummy", &NetPacketHeader::dummy );
    }
};

} // namespace Vorl
