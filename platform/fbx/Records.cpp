#include "Records.h"

#include <algorithm>
#include <cctype>
#include <charconv>
#include <cstring>
#include <type_traits>

#include <zlib.h>

namespace Fbx
{

namespace
{

template<class T>
T ReadRaw( std::string_view bytes, std::size_t at )
{
    T out;
    std::memcpy( &out, &bytes[at], sizeof( out ) );
    return out;
}

void AppendRaw( std::string& out, const void* data, std::size_t size )
{
    out.append( static_cast<const char*>( data ), size );
}

/// A text of the binary form: a letter, the length and the bytes.
constexpr std::size_t TextHeadSize = 1 + sizeof( std::uint32_t );

template<class Stored, class Number>
std::vector<Number> Convert( std::string_view bytes )
{
    std::vector<Number> out( bytes.size() / sizeof( Stored ) );
    for ( std::size_t i = 0; i < out.size(); ++i )
        out[i] = Number( ReadRaw<Stored>( bytes, i * sizeof( Stored ) ) );
    return out;
}

/// An array of the binary form: a letter for the type, three numbers and the bytes, which can be deflated.
template<class Number>
std::vector<Number> ReadBinaryArray( std::string_view values )
{
    constexpr std::size_t HeadSize = 1 + 3 * sizeof( std::uint32_t );
    if ( values.size() < HeadSize )
        return {};
    const char type = values[0];
    const std::size_t count = ReadRaw<std::uint32_t>( values, 1 );
    const bool isDeflated = ReadRaw<std::uint32_t>( values, 5 ) != 0;
    const std::size_t size = count * ( type == 'l' || type == 'd' ? 8 : 4 );
    std::string_view bytes = values.substr( HeadSize );
    std::string inflated;
    if ( isDeflated )
    {
        constexpr std::size_t MostThatDeflates = 1100;
        uLongf length = size;
        if ( size / MostThatDeflates > bytes.size() )
            return {};
        inflated.resize( size );
        if ( uncompress( reinterpret_cast<Bytef*>( inflated.data() ), &length,
                 reinterpret_cast<const Bytef*>( bytes.data() ), bytes.size() ) != Z_OK ||
             length != size )
            return {};
        bytes = inflated;
    }
    if ( bytes.size() < size )
        return {};
    bytes = bytes.substr( 0, size );
    switch ( type )
    {
    case 'i':
        return Convert<std::int32_t, Number>( bytes );
    case 'l':
        return Convert<std::int64_t, Number>( bytes );
    case 'f':
        return Convert<float, Number>( bytes );
    case 'd':
        return Convert<double, Number>( bytes );
    default:
        return {};
    }
}

/// An array of the text form: *3 { a: 1,2,3 }
template<class Number>
std::vector<Number> ReadTextArray( std::string_view text )
{
    std::vector<Number> out;
    const char* at = text.data() + std::min( text.find( ':' ), text.size() - 1 ) + 1;
    const char* const end = text.data() + text.size();
    while ( at < end )
    {
        Number number;
        const auto [next, error] = std::from_chars( at, end, number );
        if ( error == std::errc() )
            out.push_back( number );
        at = std::max( next, at + 1 );
    }
    return out;
}

/// Behind the text in quotes, the comment or the array that begins here: whatever has no records inside.
std::size_t SkipPlain( std::string_view file, std::size_t at )
{
    const char last = file[at] == '"' ? '"' : file[at] == ';' ? '\n' : '}';
    return std::min( file.find( last, at + 1 ), file.size() - 1 ) + 1;
}

/// Behind the brace that closes the one before `at`.
std::size_t SkipBlock( std::string_view file, std::size_t at )
{
    for ( int depth = 1; at < file.size(); )
        switch ( file[at] )
        {
        case '"':
        case ';':
        case '*':
            at = SkipPlain( file, at );
            break;
        case '{':
            ++depth;
            ++at;
            break;
        case '}':
            ++at;
            if ( --depth == 0 )
                return at;
            break;
        default:
            ++at;
        }
    return at;
}

} // namespace

bool Values::Read( std::int64_t& number )
{
    if ( m_isText )
    {
        m_rest.remove_prefix( std::min( m_rest.find_first_not_of( ", " ), m_rest.size() ) );
        const auto [end, error] = std::from_chars( m_rest.data(), m_rest.data() + m_rest.size(), number );
        m_rest.remove_prefix( std::size_t( end - m_rest.data() ) );
        return error == std::errc();
    }
    if ( !m_rest.starts_with( 'L' ) || m_rest.size() < 1 + sizeof( number ) )
        return false;
    number = ReadRaw<std::int64_t>( m_rest, 1 );
    m_rest.remove_prefix( 1 + sizeof( number ) );
    return true;
}

bool Values::Read( std::string_view& text )
{
    std::size_t start, size;
    if ( m_isText )
    {
        start = m_rest.find_first_not_of( ", " ) + 1;
        if ( start == 0 || m_rest[start - 1] != '"' )
            return false;
        size = m_rest.find( '"', start ) - start;
    }
    else
    {
        start = TextHeadSize;
        if ( !m_rest.starts_with( 'S' ) || m_rest.size() < start )
            return false;
        size = ReadRaw<std::uint32_t>( m_rest, 1 );
    }
    if ( size > m_rest.size() - start )
        return false;
    text = m_rest.substr( start, size );
    m_rest.remove_prefix( start + size + m_isText );
    return true;
}

Records::Records( std::string_view file )
    : m_file( file )
    , m_top{ {}, 0, 0, 0, file.size() }
{
    constexpr std::size_t VersionAt = 23, HeaderSize = 27;
    if ( !file.starts_with( "Kaydara FBX Binary" ) || file.size() < HeaderSize )
        return;
    m_headSize = ReadRaw<std::uint32_t>( file, VersionAt ) >= 7500 ? 24 : 12;
    m_top.inside = HeaderSize;
}

bool Records::ReadHead( std::size_t at, std::size_t end, Record& record ) const
{
    return IsText() ? ReadTextHead( at, end, record ) : ReadBinaryHead( at, end, record );
}

bool Records::ReadBinaryHead( std::size_t at, std::size_t end, Record& record ) const
{
    // Where it ends, how many values it has, how long they are, and its name. Nothing but zeros ends a list.
    if ( end - at <= m_headSize )
        return false;
    const auto read = [&]( std::size_t place ) -> std::size_t
    {
        return m_headSize == 24 ? ReadRaw<std::uint64_t>( m_file, at + place * 8 )
                                : ReadRaw<std::uint32_t>( m_file, at + place * 4 );
    };
    const std::size_t nameAt = at + m_headSize + 1, values = nameAt + std::uint8_t( m_file[nameAt - 1] );
    record = { { &m_file[nameAt], values - nameAt }, at, values, values + read( 2 ), read( 0 ) };
    return values <= record.inside && record.inside <= record.end && record.end <= end;
}

bool Records::ReadTextHead( std::size_t at, std::size_t end, Record& record ) const
{
    const std::string_view file = m_file.substr( 0, end );
    const auto isInName = [&]( std::size_t place )
    { return place < end && std::isalnum( static_cast<unsigned char>( file[place] ) ); };
    std::size_t start = at;
    while ( at < end && ( file[at] != ':' || at == start ) )
        if ( isInName( at ) )
            ++at;
        else
            start = at = file[at] == '"' || file[at] == ';' ? SkipPlain( file, at ) : at + 1;
    if ( at >= end )
        return false;

    record = { file.substr( start, at - start ), start, at + 1, end, end };
    for ( ++at; at < end && file[at] != '\n'; )
        switch ( file[at] )
        {
        case '"':
            at = SkipPlain( file, at );
            break;
        case '*':
            record.inside = std::min( file.find( '{', at ), end - 1 ) + 1;
            record.end = SkipPlain( file, at );
            return true;
        case '{':
            record.inside = at + 1;
            record.end = SkipBlock( file, at + 1 );
            return true;
        default:
            ++at;
        }
    record.inside = record.end = at;
    return true;
}

std::vector<Record> Records::Open( const Record& record ) const
{
    std::vector<Record> out;
    Record next;
    for ( std::size_t at = record.inside; at < record.end && ReadHead( at, record.end, next ); at = next.end )
        out.push_back( next );
    return out;
}

std::vector<Record> Records::Open( std::string_view name ) const
{
    const std::optional<Record> record = Find( m_top, name );
    return record ? Open( *record ) : std::vector<Record>();
}

std::optional<Record> Records::Find( const Record& record, std::string_view name ) const
{
    Record next;
    for ( std::size_t at = record.inside; at < record.end && ReadHead( at, record.end, next ); at = next.end )
        if ( next.name == name )
            return next;
    return std::nullopt;
}

template<class Number>
std::vector<Number> Records::ReadArray( const Record& record ) const
{
    return IsText()
               ? ReadTextArray<Number>( m_file.substr( record.inside, record.end - record.inside ) )
               : ReadBinaryArray<Number>( m_file.substr( record.values, record.inside - record.values ) );
}

template std::vector<std::int32_t> Records::ReadArray( const Record& ) const;
template std::vector<std::int64_t> Records::ReadArray( const Record& ) const;
template std::vector<double> Records::ReadArray( const Record& ) const;

template<class Number>
void Records::Write( const Record& record, const std::vector<Number>& array )
{
    if ( !IsText() )
    {
        const std::uint32_t size = std::uint32_t( array.size() * sizeof( Number ) );
        const std::uint32_t head[] = { std::uint32_t( array.size() ), 0, size };
        std::string values( 1, std::is_same_v<Number, std::int64_t> ? 'l' : 'd' );
        AppendRaw( values, head, sizeof( head ) );
        AppendRaw( values, array.data(), size );
        m_changes.push_back( { record.values, record.inside, std::move( values ) } );
        return;
    }
    std::string values = " *" + std::to_string( array.size() ) + " { a: ";
    for ( const Number number : array )
    {
        char text[32];
        values.append( text, std::to_chars( text, std::end( text ), number ).ptr );
        values += ',';
    }
    values.back() = '\n';
    values += '}';
    m_changes.push_back( { record.values, record.end, std::move( values ) } );
}

template void Records::Write( const Record&, const std::vector<std::int64_t>& );
template void Records::Write( const Record&, const std::vector<double>& );

void Records::Write( const Record& record, std::string_view text )
{
    std::string values;
    if ( IsText() )
        values.append( " \"" ).append( text ).append( "\"" );
    else
    {
        const std::uint32_t size = std::uint32_t( text.size() );
        values = 'S';
        AppendRaw( values, &size, sizeof( size ) );
        values += text;
    }
    m_changes.push_back( { record.values, record.inside, std::move( values ) } );
}

void Records::Apply( std::string& file )
{
    if ( m_changes.empty() )
        return;
    std::ranges::sort( m_changes, {}, &Change::start );
    std::string out;
    std::size_t at = 0;
    for ( Change& change : m_changes )
    {
        out.append( m_file, at, change.start - at ).append( change.values );
        at = change.end;
        change.growth = std::int64_t( out.size() ) - std::int64_t( at );
    }
    out.append( m_file, at );
    if ( !IsText() )
        MoveHeads( m_top, out );
    file = std::move( out );
    m_changes.clear();
}

std::size_t Records::Move( std::size_t at ) const
{
    const auto next = std::ranges::lower_bound( m_changes, at, {}, &Change::start );
    return next == m_changes.begin() ? at : at + std::size_t( std::prev( next )->growth );
}

void Records::MoveHeads( const Record& above, std::string& out ) const
{
    for ( const Record& record : Open( above ) )
    {
        const std::uint64_t end = Move( record.end ), size = Move( record.inside ) - Move( record.values );
        if ( end == record.end )
            continue;
        char* const head = &out[Move( record.start )];
        // Little-endian: the smaller form has the first half of each number.
        const std::size_t numberSize = m_headSize / 3;
        std::memcpy( head, &end, numberSize );
        std::memcpy( head + 2 * numberSize, &size, numberSize );
        MoveHeads( record, out );
    }
}

} // namespace Fbx
