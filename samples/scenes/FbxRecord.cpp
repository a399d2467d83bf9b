#include "FbxRecord.h"

#include <charconv>
#include <cstring>
#include <type_traits>

#include <zlib.h>

namespace Samples
{

namespace
{

template<class T>
constexpr bool IsArray = false;
template<class T>
constexpr bool IsArray<std::vector<T>> = true;

// ---- text

void AppendNumber( std::string& out, auto number )
{
    char text[32];
    out.append( text, std::to_chars( text, text + sizeof( text ), number ).ptr );
}

void AppendQuoted( std::string& out, const std::string& text )
{
    out += '"';
    for ( char c : text )
    {
        if ( c == '"' )
            out += "&quot;";
        else
            out += c;
    }
    out += '"';
}

void AppendText( std::string& out, const FbxRecord& record, int depth )
{
    const std::string indent( depth, '\t' );
    out += indent + record.name + ":";
    bool first = true;
    for ( const FbxRecord::Value& value : record.values )
    {
        out += first ? " " : ", ";
        first = false;
        std::visit(
            [&]( const auto& v )
            {
                using T = std::decay_t<decltype( v )>;
                if constexpr ( IsArray<T> )
                {
                    out += '*' + std::to_string( v.size() ) + " {\n" + indent + "\ta: ";
                    for ( size_t i = 0; i < v.size(); ++i )
                    {
                        if ( i != 0 )
                            out += i % 24 == 0 ? ",\n" : ",";
                        AppendNumber( out, v[i] );
                    }
                    out += '\n' + indent + '}';
                }
                else if constexpr ( std::is_same_v<T, std::string> )
                    AppendQuoted( out, v );
                else if constexpr ( std::is_same_v<T, FbxRecord::Name> )
                    AppendQuoted( out, v.type + "::" + v.name );
                else if constexpr ( std::is_same_v<T, FbxRecord::Bytes> )
                    AppendQuoted( out, v.data );
                else
                    AppendNumber( out, v );
            },
            value );
    }
    if ( !record.children.empty() || record.values.empty() )
    {
        out += " {\n";
        for ( const FbxRecord& child : record.children )
            AppendText( out, child, depth + 1 );
        out += indent + '}';
    }
    out += '\n';
}

// ---- binary

void AppendRaw( std::string& out, const auto& value )
{
    out.append( reinterpret_cast<const char*>( &value ), sizeof( value ) );
}

void AppendBytes( std::string& out, char kind, const std::string& bytes )
{
    out += kind;
    AppendRaw( out, uint32_t( bytes.size() ) );
    out += bytes;
}

template<class T>
constexpr char KindOf = std::is_same_v<T, uint8_t>   ? 'z'
                        : std::is_same_v<T, int32_t> ? 'i'
                        : std::is_same_v<T, int64_t> ? 'l'
                        : std::is_same_v<T, float>   ? 'f'
                                                     : 'd';

void AppendArray( std::string& out, const void* data, uint32_t count, uint32_t size, bool isDeflated )
{
    std::string bytes( static_cast<const char*>( data ), size );
    if ( isDeflated )
    {
        uLongf length = compressBound( size );
        bytes.resize( length );
        compress(
            reinterpret_cast<Bytef*>( bytes.data() ), &length, static_cast<const Bytef*>( data ), size );
        bytes.resize( length );
    }
    const uint32_t head[] = { count, isDeflated, uint32_t( bytes.size() ) };
    AppendRaw( out, head );
    out += bytes;
}

/// Before each record stand its end, the number of its values, their size, and the length of its name. Nothing but
/// zeros ends a list.
size_t GetHeadSize( FbxForm form )
{
    return form == FbxForm::Deflated ? 3 * sizeof( uint64_t ) + 1 : 3 * sizeof( uint32_t ) + 1;
}

void AppendBinary( std::string& out, const FbxRecord& record, FbxForm form )
{
    const size_t start = out.size(), headSize = GetHeadSize( form ), numberSize = headSize / 3;
    out.append( headSize - 1, '\0' );
    out += char( record.name.size() );
    out += record.name;
    const size_t valuesAt = out.size();
    for ( const FbxRecord::Value& value : record.values )
    {
        std::visit(
            [&]( const auto& v )
            {
                using T = std::decay_t<decltype( v )>;
                if constexpr ( IsArray<T> )
                {
                    out += KindOf<typename T::value_type>;
                    AppendArray( out, v.data(), uint32_t( v.size() ), uint32_t( v.size() * sizeof( v[0] ) ),
                        form == FbxForm::Deflated );
                }
                else if constexpr ( std::is_same_v<T, std::string> )
                    AppendBytes( out, 'S', v );
                else if constexpr ( std::is_same_v<T, FbxRecord::Name> )
                    AppendBytes( out, 'S', v.name + std::string( "\0\1", 2 ) + v.type );
                else if constexpr ( std::is_same_v<T, FbxRecord::Bytes> )
                    AppendBytes( out, 'R', v.data );
                else
                {
                    out += char( KindOf<T> - 'a' + 'A' );
                    AppendRaw( out, v );
                }
            },
            value );
    }
    const uint64_t valueBytes = out.size() - valuesAt;
    for ( const FbxRecord& child : record.children )
        AppendBinary( out, child, form );
    if ( !record.children.empty() || record.values.empty() )
        out.append( headSize, '\0' );
    const uint64_t head[] = { out.size(), record.values.size(), valueBytes };
    for ( size_t i = 0; i < std::size( head ); ++i )
        std::memcpy( &out[start + i * numberSize], &head[i], numberSize );
}

} // namespace

std::string WriteFbx( const std::vector<FbxRecord>& records, FbxForm form )
{
    if ( form == FbxForm::Text )
    {
        std::string out = "; FBX 7.4.0 project file\n\n";
        for ( const FbxRecord& record : records )
        {
            AppendText( out, record, 0 );
            out += '\n';
        }
        return out;
    }

    const uint32_t version = form == FbxForm::Deflated ? 7500 : 7400;
    std::string out( "Kaydara FBX Binary  \0\x1a\0", 23 );
    AppendRaw( out, version );
    for ( const FbxRecord& record : records )
        AppendBinary( out, record, form );
    out.append( GetHeadSize( form ), '\0' );
    // The closing part that readers of this form expect.
    out.append( "\xfa\xbc\xab\x09\xd0\xc8\xd4\x66\xb1\x76\xfb\x83\x1c\xf7\x26\x7e\0\0\0\0", 20 );
    out.append( 16 - out.size() % 16, '\0' );
    AppendRaw( out, version );
    out.append( 120, '\0' );
    out.append( "\xf8\x5a\x8c\x6a\xde\xf5\xd9\x7e\xec\xe9\x0c\xe3\x75\x8f\x29\x0b", 16 );
    return out;
}

} // namespace Samples
