#include <platform/hlsl/Shader.h>

#include <platform/hlsl/Parser.h>

namespace Hlsl
{
namespace
{

// The container: this mark, the checksum of the rest in 16 characters, and then the source's name, the entry point,
// the target and the text, with a zero after each but the last.
constexpr std::string_view cMark = "DXBC";
constexpr std::size_t cChecksumLength = 16;

std::string GetChecksum( std::string_view bytes )
{
    std::uint64_t hash = 0xCBF29CE484222325;
    for ( const char byte : bytes )
        hash = ( hash ^ BYTE( byte ) ) * 0x100000001B3;
    std::string digits;
    for ( std::size_t digit = 0; digit < cChecksumLength; ++digit, hash >>= 4 )
        digits += char( 'a' + hash % 16 );
    return digits;
}

} // namespace

char Binding::GetRegisterKind() const
{
    switch ( type )
    {
    case D3D_SIT_CBUFFER:
        return 'b';
    case D3D_SIT_SAMPLER:
        return 's';
    case D3D_SIT_UAV_RWTYPED:
    case D3D_SIT_UAV_RWSTRUCTURED:
    case D3D_SIT_UAV_RWBYTEADDRESS:
    case D3D_SIT_UAV_APPEND_STRUCTURED:
        return 'u';
    default:
        return 't';
    }
}

Compiled Compile( const Source& source )
{
    std::string errors;
    Source preprocessed = source;
    // The reader gives up at the first error; its further lines only say so in other words.
    if ( !Preprocess( preprocessed, errors ) || !Parse( preprocessed, errors ) )
        return { {}, errors.substr( 0, errors.find( '\n' ) ) };
    const std::string rest =
        source.name + '\0' + source.entryPoint + '\0' + source.target + '\0' + preprocessed.text;
    return { std::string( cMark ) + GetChecksum( rest ) + rest, {} };
}

std::optional<Source> Unpack( std::string_view code )
{
    if ( !code.starts_with( cMark ) || code.size() < cMark.size() + cChecksumLength )
        return std::nullopt;
    std::string_view rest = code.substr( cMark.size() + cChecksumLength );
    if ( code.substr( cMark.size(), cChecksumLength ) != GetChecksum( rest ) )
        return std::nullopt;

    Source source;
    for ( std::string* field : { &source.name, &source.entryPoint, &source.target } )
    {
        *field = rest.substr( 0, rest.find( '\0' ) );
        rest.remove_prefix( std::min( field->size() + 1, rest.size() ) );
    }
    source.text = rest;
    return source;
}

std::optional<Shader> ReadCode( std::string_view code )
{
    const std::optional<Source> source = Unpack( code );
    std::string errors;
    return source ? Parse( *source, errors ) : std::nullopt;
}

} // namespace Hlsl
