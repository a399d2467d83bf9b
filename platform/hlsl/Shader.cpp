#include <platform/hlsl/Shader.h>

#include <algorithm>
#include <chrono>

#include <platform/hlsl/Packed.h>
#include <platform/hlsl/Parser.h>
#include <platform/hlsl/ProcessCopy.h>

namespace Hlsl
{
namespace
{

// The container: this mark, the checksum of the rest in 16 characters, and then the shader.
constexpr std::string_view cMark = "DXBC";
constexpr std::size_t cChecksumLength = 16;

constexpr const char* cNoReason = "ERROR: this text cannot be read";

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

// The copy asks for included files by name. The answer is a blank and the text, or nothing.

std::optional<std::string> AskForInclude( Line& original, const std::string& name )
{
    if ( name.empty() )
        return std::nullopt;
    original.Send( name );
    const std::string answer = original.Receive().value_or( "" );
    return answer.empty() ? std::nullopt : std::optional( answer.substr( 1 ) );
}

void AnswerIncludes( Line& copy, const Source& source )
{
    for ( std::string name; !( name = copy.Receive().value_or( "" ) ).empty(); )
    {
        const std::optional<std::string> text = source.include ? source.include( name ) : std::nullopt;
        copy.Send( text ? ' ' + *text : "" );
    }
}

// These answer what is wrong, or nothing if the reader does not survive it.

std::optional<std::string> PreprocessInCopy( Source& source )
{
    std::optional<std::string> errors;
    CallInCopy(
        []( Line& original )
        {
            auto source = Unpacked<Source>( original.Receive().value() );
            source.include = [&]( const std::string& name ) { return AskForInclude( original, name ); };
            std::string errors;
            const bool isDone = Preprocess( source, errors );
            original.Send( "" );
            original.Send( source.text );
            original.Send( isDone ? "" : errors + cNoReason );
        },
        [&]( Line& copy )
        {
            copy.Send( Pack( source ) );
            AnswerIncludes( copy, source );
            source.text = copy.Receive().value_or( "" );
            errors = copy.Receive();
        } );
    return errors;
}

std::optional<std::string> ParseInCopy( const Source& source, std::string& shader )
{
    std::optional<std::string> errors;
    CallInCopy(
        []( Line& original )
        {
            std::string errors;
            const std::optional<Shader> shader =
                Parse( Unpacked<Source>( original.Receive().value() ), errors );
            original.Send( shader ? Pack( *shader ) : "" );
            original.Send( shader ? "" : errors + cNoReason );
        },
        [&]( Line& copy )
        {
            copy.Send( Pack( source ) );
            shader = copy.Receive().value_or( "" );
            errors = copy.Receive();
        } );
    return errors;
}

/// Has the reader itself tell the line that it does not survive: an error stands there in place of the rest. Nothing
/// when it survives all, and only the translation does not.
std::optional<std::string> FindCrash( const Source& source )
{
    const std::string text = source.text + '\n';
    std::vector<std::size_t> lines{ 0 };
    for ( std::size_t end = 0; ( end = text.find( '\n', end ) ) != text.npos; )
        lines.push_back( ++end );
    std::optional<std::string> found;
    const auto crash = std::partition_point( lines.begin(), lines.end(),
        [&]( std::size_t begin )
        {
            Source part = source;
            part.text = text.substr( 0, begin ) + "#error this line crashes the compiler\n";
            std::string shader;
            std::optional<std::string> errors = ParseInCopy( part, shader );
            if ( errors )
                found = std::move( errors );
            return errors.has_value();
        } );
    return crash == lines.end() ? std::nullopt : found;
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
    using namespace std::chrono_literals;
    const auto start = std::chrono::steady_clock::now();
    PrepareReader();
    Source preprocessed = source;
    std::string shader;
    std::optional<std::string> errors = PreprocessInCopy( preprocessed );
    if ( errors == "" )
    {
        errors = ParseInCopy( preprocessed, shader );
        if ( !errors && std::chrono::steady_clock::now() - start < 1s )
            errors = FindCrash( preprocessed );
    }
    // The reader gives up at the first error; its further lines only say so in other words.
    if ( errors != "" )
        return { {},
            errors ? errors->substr( 0, errors->find( '\n' ) ) : "ERROR: " + source.name + ": " + cNoAnswer };
    return { std::string( cMark ) + GetChecksum( shader ) + shader, {} };
}

std::optional<Shader> ReadCode( std::string_view code )
{
    if ( !code.starts_with( cMark ) || code.size() < cMark.size() + cChecksumLength )
        return std::nullopt;
    const std::string_view shader = code.substr( cMark.size() + cChecksumLength );
    if ( code.substr( cMark.size(), cChecksumLength ) != GetChecksum( shader ) )
        return std::nullopt;
    return Unpacked<Shader>( shader );
}

} // namespace Hlsl
