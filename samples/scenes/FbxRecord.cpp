#include "FbxRecord.h"

#include <charconv>
#include <cstring>
#include <type_traits>

namespace Samples
{

namespace
{

constexpr uint32_t Version = 7400;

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
constexpr char KindOf = std::is_same_v<T, int32_t>   ? 'i'
                        : std::is_same_v<T, int64_t> ? 'l'
                        : std::is_same_v<T, float>   ? 'f'
                                                     : 'd';

void AppendBinary( std::string& out, const FbxRecord& record )
{
    const size_t start = out.size();
    out.append( 12, '\0' );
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
                    const uint32_t bytes = uint32_t( v.size() * sizeof( v[0] ) );
                    const uint32_t head[] = { uint32_t( v.size() ), 0, bytes };
                    AppendRaw( out, head );
                    out.append( reinterpret_cast<const char*>( v.data() ), bytes );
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
    const uint32_t valueBytes = uint32_t( out.size() - valuesAt );
    for ( const FbxRecord& child : record.children )
        AppendBinary( out, child );
    if ( !record.children.empty() || record.values.empty() )
        out.append( 13, '\0' );
    const uint32_t head[] = { uint32_t( out.size() ), uint32_t( record.values.size() ), valueBytes };
    std::memcpy( out.data() + start, head, sizeof( head ) );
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

    std::string out( "Kaydara FBX Binary  \0\x1a\0", 23 );
    AppendRaw( out, Version );
    for ( const FbxRecord& record : records )
        AppendBinary( out, record );
    out.append( 13, '\0' );
    // The closing part that readers of this form expect.
    out.append( "\xfa\xbc\xab\x09\xd0\xc8\xd4\x66\xb1\x76\xfb\x83\x1c\xf7\x26\x7e\0\0\0\0", 20 );
    out.append( 16 - out.size() % 16, '\0' );
    AppendRaw( out, Version );
    out.append( 120, '\0' );
    out.append( "\xf8\x5a\x8c\x6a\xde\xf5\xd9\x7e\xec\xe9\x0c\xe3\x75\x8f\x29\x0b", 16 );
    return out;
}

} // namespace Samples
