#include "Damage.h"

#include <algorithm>
#include <cstdint>
#include <cstring>
#include <utility>

#include <ogg/ogg.h>

namespace
{

class Damager
{
public:
    Damager( const std::vector<Sample>& samples, Chance chance )
        : m_samples( samples )
        , m_chance( chance )
    {
    }

    Sample Make()
    {
        Sample sample = PickSample();
        std::string& bytes = sample.bytes;
        for ( std::size_t i = 0, count = 1 + Pick( 4 ); i < count && !bytes.empty(); ++i )
            Spoil( bytes );
        if ( Pick( 4 ) != 0 )
            RepairOggPages( bytes );
        return sample;
    }

private:
    using Piece = std::pair<std::size_t, std::size_t>; ///< where it begins, and its length

    std::size_t Pick( std::size_t count ) { return m_chance() / 7 % std::max<std::size_t>( count, 1 ); }

    const Sample& PickSample() { return m_samples[Pick( m_samples.size() )]; }

    Piece PickPiece( const std::string& bytes )
    {
        const std::size_t begin = Pick( bytes.size() );
        return { begin, Pick( std::min<std::size_t>( bytes.size() - begin, 1 << Pick( 12 ) ) + 1 ) };
    }

    /// What stands between blanks.
    Piece PickWord( const std::string& bytes )
    {
        constexpr char cBlanks[] = " \t\r\n";
        const std::size_t begin =
            std::min( bytes.find_first_not_of( cBlanks, Pick( bytes.size() ) ), bytes.size() );
        return { begin, std::min( bytes.find_first_of( cBlanks, begin ), bytes.size() ) - begin };
    }

    void Spoil( std::string& bytes )
    {
        constexpr std::int32_t cNumbers[] = { 0, 1, -1, 2, 255, 256, 65535, 65536, INT32_MAX, INT32_MIN,
            0x7f800000, 0x7fc00000, 1 << 24, 100'000'000 };
        constexpr const char* cWords[] = { "0", "-1", "1e30", "-1e-30", "nan", "inf", "4294967295",
            "2147483648", "1000000000", "0.0000001", "null", "\"", "{", "}", "", "\xff\xfe", "%s%n" };
        const std::size_t at = Pick( bytes.size() );
        switch ( Pick( 9 ) )
        {
        case 0:
            bytes[at] = char( Pick( 256 ) );
            break;
        case 1:
            bytes[at] ^= char( 1 << Pick( 8 ) );
            break;
        case 2:
        {
            const std::int32_t number = cNumbers[Pick( std::size( cNumbers ) )];
            const std::size_t width = std::size_t( 1 ) << Pick( 3 );
            std::memcpy( bytes.data() + at, &number, std::min( width, bytes.size() - at ) );
            break;
        }
        case 3:
        {
            const auto [begin, length] = PickPiece( bytes );
            bytes.erase( begin, length );
            break;
        }
        case 4:
        {
            const auto [begin, length] = PickPiece( bytes );
            bytes.insert( at, bytes.substr( begin, length ) );
            break;
        }
        case 5:
        {
            const std::string& other = PickSample().bytes;
            const auto [begin, length] = PickPiece( other );
            bytes.replace( at, length, other, begin, length );
            break;
        }
        case 6:
        {
            const auto [begin, length] = PickWord( bytes );
            bytes.replace( begin, length, cWords[Pick( std::size( cWords ) )] );
            break;
        }
        case 7:
        {
            const auto [begin, length] = PickWord( bytes );
            const std::string& other = PickSample().bytes;
            const auto [otherBegin, otherLength] = PickWord( other );
            bytes.replace( begin, length, other, otherBegin, otherLength );
            break;
        }
        case 8:
            bytes.resize( Pick( 8 ) == 0 ? at : bytes.size() );
            break;
        }
    }

    /// Or their checksums would keep all damage from what reads the packets.
    static void RepairOggPages( std::string& bytes )
    {
        constexpr std::size_t cHeader = 27;
        for ( std::size_t at = 0; ( at = bytes.find( "OggS", at ) ) != std::string::npos; ++at )
        {
            if ( at + cHeader > bytes.size() )
                return;
            auto* const header = reinterpret_cast<unsigned char*>( bytes.data() + at );
            const std::size_t segments = header[cHeader - 1];
            if ( at + cHeader + segments > bytes.size() )
                return;
            long body = 0;
            for ( std::size_t i = 0; i < segments; ++i )
                body += header[cHeader + i];
            if ( at + cHeader + segments + std::size_t( body ) > bytes.size() )
                return;
            ogg_page page{ header, long( cHeader + segments ), header + cHeader + segments, body };
            ogg_page_checksum_set( &page );
        }
    }

    const std::vector<Sample>& m_samples;
    Chance m_chance;
};

} // namespace

Sample Damage( const std::vector<Sample>& samples, Chance chance )
{
    return Damager( samples, chance ).Make();
}
