#include <platform/hlsl/Parser.h>

#include <algorithm>
#include <iomanip>
#include <memory>
#include <set>
#include <sstream>

#include <glslang/Public/ResourceLimits.h>
#include <glslang/Public/ShaderLang.h>

#include <platform/hlsl/Analysis.h>
#include <platform/hlsl/Corrections.h>
#include <platform/hlsl/TextureVariants.h>
#include <platform/hlsl/Translation.h>
#include <platform/hlsl/Wording.h>

namespace Hlsl
{
namespace
{

// The reader recurses without a limit of its own.
constexpr int cMaxBracketDepth = 128;
constexpr std::size_t cMaxIncludeDepth = 32;

constexpr unsigned cMostElements = 1 << 16; // each takes a register

constexpr int cVersion = 100;
constexpr auto cOptions = EShMessages(
    EShMsgReadHlsl | EShMsgSpvRules | EShMsgVulkanRules | EShMsgKeepUncalled | EShMsgSuppressWarnings );

constexpr std::pair<std::string_view, EShLanguage> cStages[] = { { "vs_", EShLangVertex },
    { "ps_", EShLangFragment }, { "gs_", EShLangGeometry }, { "cs_", EShLangCompute },
    { "lib_", EShLangCompute } };

// The reader knows nothing of rays. A library gets their words in front, and an entry point that does nothing.
constexpr const char* cRayMacros = R"(
#define RaytracingAccelerationStructure StructuredBuffer<RaytracingScene>
#define TraceRay( scene, flags, mask, group, stride, miss, ray, payload ) TraceRayIn( scene[0], flags, mask, group, stride, miss, ray ), payload
#define ReportHit( t, kind, attributes ) ( attributes, ReportHitAt( t, kind ) )
)";
constexpr const char* cRayDeclarations = R"(
struct RaytracingScene { uint handle; };
struct RayDesc { float3 Origin; float TMin; float3 Direction; float TMax; };
struct BuiltInTriangleIntersectionAttributes { float2 barycentrics; };
static const uint RAY_FLAG_NONE = 0, RAY_FLAG_FORCE_OPAQUE = 1, RAY_FLAG_FORCE_NON_OPAQUE = 2,
    RAY_FLAG_ACCEPT_FIRST_HIT_AND_END_SEARCH = 4, RAY_FLAG_SKIP_CLOSEST_HIT_SHADER = 8,
    RAY_FLAG_CULL_BACK_FACING_TRIANGLES = 16, RAY_FLAG_CULL_FRONT_FACING_TRIANGLES = 32,
    RAY_FLAG_CULL_OPAQUE = 64, RAY_FLAG_CULL_NON_OPAQUE = 128;
uint TraceRayIn( RaytracingScene s, uint f, uint m, uint g, uint t, uint i, RayDesc r ) { return 0; }
bool ReportHitAt( float t, uint kind ) { return true; }
uint3 DispatchRaysIndex() { return 0; } uint3 DispatchRaysDimensions() { return 1; }
float3 WorldRayOrigin() { return 0; } float3 WorldRayDirection() { return 0; }
float3 ObjectRayOrigin() { return 0; } float3 ObjectRayDirection() { return 0; }
float3x4 ObjectToWorld3x4() { return 0; } float3x4 WorldToObject3x4() { return 0; }
float RayTMin() { return 0; } float RayTCurrent() { return 0; } uint RayFlags() { return 0; }
uint InstanceID() { return 0; } uint InstanceIndex() { return 0; } uint PrimitiveIndex() { return 0; }
uint HitKind() { return 0; } void IgnoreHit() {} void AcceptHitAndEndSearch() {}
[numthreads( 1, 1, 1 )] void LibraryMain() {}
)";

bool IsLibrary( const Source& source )
{
    return source.target.starts_with( "lib_" );
}

bool CheckBrackets( const std::string& name, std::string_view text, std::string& errors )
{
    int depth = 0;
    for ( const char character : text )
    {
        depth += character == '(' || character == '[' || character == '{';
        depth -= depth > 0 && ( character == ')' || character == ']' || character == '}' );
        if ( depth > cMaxBracketDepth )
        {
            errors += "ERROR: " + name + ": brackets are nested too deeply\n";
            return false;
        }
    }
    return true;
}

/// Words that stand before the type of something.
bool IsQualifier( std::string_view word )
{
    constexpr std::string_view cQualifiers[] = { "in", "out", "inout", "const", "uniform", "linear",
        "centroid", "nointerpolation", "noperspective", "sample", "precise", "point", "line", "triangle",
        "lineadj", "triangleadj", "row_major", "column_major", "unorm", "snorm", "unsigned", "static",
        "extern", "volatile", "groupshared", "shared", "globallycoherent", "inline", "export", "typedef",
        "struct", "class", "interface" };
    return std::ranges::find( cQualifiers, word ) != std::end( cQualifiers );
}

/// The reader crashes where a known name follows a declaration that nothing ends, as in `float4 f() x;`, `float4 f() :
/// COLOR x;` and `float4 a x;`. So outside all brackets no more than a type and a name may follow one another. It
/// crashes too where a bracket is not closed by its own kind, or the size of an array begins with no value. The text is
/// preprocessed.
bool CheckDeclarations( const std::string& text, std::string name, std::string& errors )
{
    int number = 1, angles = 0, words = 0;
    std::string open;                // what closes the brackets
    std::vector<std::string> places; // and where they are
    bool isSize = false;
    const auto refuse = [&]( std::string_view word )
    {
        errors += "ERROR: " + name + ':' + std::to_string( number ) + ": '" + std::string( word ) +
                  "' : syntax error\n";
        return false;
    };
    constexpr std::string_view cOpening = "([{", cClosing = ")]}";
    const auto refuseOpen = [&]
    {
        errors += "ERROR: " + places.back() + ": '" + cOpening[cClosing.find( open.back() )] +
                  "' is never closed\n";
        return false;
    };
    std::istringstream lines( text );
    for ( std::string line; std::getline( lines, line ); )
    {
        std::istringstream directive( line );
        if ( std::string word; line.starts_with( '#' ) )
        {
            if ( directive >> word; word == "#line" && directive >> number )
                directive >> std::quoted( name );
            continue;
        }
        for ( auto at = line.begin(); at != line.end(); )
        {
            const char character = *at;
            if ( IsWordPart( character ) )
            {
                const auto end = std::find_if_not( at, line.end(), IsWordPart );
                const std::string word( std::exchange( at, end ), end );
                isSize = false;
                if ( open.empty() && angles == 0 && !IsQualifier( word ) && ++words > 2 )
                    return refuse( word );
                continue;
            }
            ++at;
            constexpr std::string_view cBetweenValues = ":;,=.*/%<>&|^?";
            if ( cBetweenValues.find( character ) != cBetweenValues.npos && isSize )
                return refuse( { &character, 1 } );
            if ( !std::isspace( static_cast<unsigned char>( character ) ) )
                isSize = character == '[';
            if ( const std::size_t kind = cOpening.find( character ); kind != cOpening.npos )
            {
                open += cClosing[kind];
                places.push_back( name + ':' + std::to_string( number ) );
            }
            else if ( cClosing.find( character ) != cClosing.npos )
            {
                if ( open.empty() || open.back() != character )
                    return character == '}' && !open.empty() ? refuseOpen() : refuse( { &character, 1 } );
                open.pop_back();
                places.pop_back();
            }
            if ( !open.empty() || character == ']' ||
                 std::isspace( static_cast<unsigned char>( character ) ) )
                continue;
            const bool isEnd = character == ';' || character == '}';
            const bool opens = character == '<' && ( angles > 0 || words == 1 ); // behind a type, not a value
            const bool closes = character == '>' && angles > 0;
            angles = isEnd ? 0 : angles + opens - closes;
            if ( angles == 0 && !closes )
                words = isEnd ? 0 : character == ')' ? 2 : 1;
        }
        ++number;
    }
    return open.empty() || refuseOpen();
}

/// The reader crashes where a parameter of the entry point has no name, as in `float4 f( float4 : COLOR )`. Those of
/// all functions get one here. It crashes, too, on a faulty size of an array among them: the size is read once more in
/// front of the function, where faults are told. The text is preprocessed.
void NameParameters( std::string& text )
{
    std::string named;
    int depth = 0, angles = 0, words = 0, count = 0;
    bool isPlain = true;         // neither a value nor a register has begun in this declaration
    bool isParameters = false;   // of a function
    std::size_t declaration = 0; // where the present one begins
    bool hasBegun = false;
    for ( auto at = text.begin(); at != text.end(); )
    {
        const char character = *at;
        if ( !hasBegun && character != '#' && !std::isspace( static_cast<unsigned char>( character ) ) )
        {
            declaration = named.size();
            hasBegun = true;
        }
        if ( IsWordPart( character ) || ( character == '#' && ( named.empty() || named.back() == '\n' ) ) )
        {
            const auto end = character == '#' ? std::find( at, text.end(), '\n' )
                                              : std::find_if_not( at, text.end(), IsWordPart );
            const std::string_view word( at, end );
            if ( character != '#' && angles == 0 && !IsQualifier( word ) )
                words += word == "void" ? 2 : 1;
            named += word;
            at = end;
            continue;
        }
        if ( isParameters && depth == 1 && angles == 0 &&
             std::string_view( ":,)=[" ).find( character ) != std::string_view::npos )
        {
            if ( words == 1 )
                named += " unnamed" + std::to_string( count++ );
            words = character == ',' ? 0 : 2;
        }
        if ( isParameters && depth == 1 && character == '[' )
        {
            std::string size( at + 1, std::find( at, text.end(), ']' ) );
            std::ranges::replace( size, '\n', ' ' );
            if ( !std::ranges::all_of( size, IsWordPart ) )
                named.insert(
                    declaration, "static const int size" + std::to_string( count++ ) + " = " + size + "; " );
        }
        if ( depth == 0 )
        {
            isPlain =
                character == ';' || character == '}' || ( isPlain && character != '=' && character != ':' );
            if ( character == '(' || character == '[' || character == '{' )
            {
                isParameters = character == '(' && isPlain;
                words = 0;
            }
        }
        angles += isParameters && character == '<';
        angles -= angles > 0 && character == '>';
        depth += character == '(' || character == '[' || character == '{';
        depth -= character == ')' || character == ']' || character == '}';
        if ( depth == 0 && character == '}' )
            isPlain = true;
        if ( depth == 0 && ( character == ';' || character == '}' ) )
            hasBegun = false;
        named += character;
        ++at;
    }
    text = std::move( named );
}

/// The names of the functions that follow `[shader( "..." )]`.
std::vector<std::string> FindExports( std::string text )
{
    const auto separates = []( unsigned char character )
    { return !std::isalnum( character ) && character != '_' && character != '"'; };
    std::ranges::replace_if( text, separates, ' ' );
    std::istringstream words( text );
    std::vector<std::string> exports;
    for ( std::string previous, word, result; words >> word; previous = word )
        if ( previous == "shader" && word.starts_with( '"' ) )
            words >> result >> exports.emplace_back();
    return exports;
}

/// Editors put it in front of UTF-8; the reader takes it for a word.
void DropByteOrderMark( std::string& text )
{
    constexpr std::string_view cMark = "\xEF\xBB\xBF";
    if ( text.starts_with( cMark ) )
        text.erase( 0, cMark.size() );
}

/// The reader ignores that directive.
bool HasPragmaOnce( const std::string& text )
{
    std::istringstream lines( text );
    for ( std::string line; std::getline( lines, line ); )
    {
        std::erase_if( line, []( unsigned char character ) { return std::isspace( character ); } );
        if ( line.starts_with( "#pragmaonce" ) )
            return true;
    }
    return false;
}

class Includer : public glslang::TShader::Includer
{
public:
    Includer( const Source& source, std::string& errors )
        : m_source( source )
        , m_errors( errors )
    {
    }

    IncludeResult* includeLocal( const char* name, const char* includer, std::size_t depth ) override
    {
        const std::string_view path = includer;
        const std::string folder( path.substr( 0, path.find_last_of( "/\\" ) + 1 ) );
        return m_source.includesBeside && depth > 1 && !folder.empty()
                   ? includeSystem( ( folder + name ).c_str(), includer, depth )
                   : nullptr;
    }

    /// The reader asks here also for what stands in quotes and was not found there.
    IncludeResult* includeSystem( const char* name, const char*, std::size_t depth ) override
    {
        auto text = m_source.include && depth <= cMaxIncludeDepth ? m_source.include( name ) : std::nullopt;
        if ( !text || !CheckBrackets( name, *text, m_errors ) )
            return nullptr;
        DropByteOrderMark( *text );
        if ( HasPragmaOnce( *text ) && !m_includedOnce.insert( *text ).second )
            text->clear();
        auto* kept = new std::string( *text + '\n' );
        return new IncludeResult( name, kept->data(), kept->size(), kept );
    }

    void releaseInclude( IncludeResult* result ) override
    {
        if ( result )
            delete static_cast<std::string*>( result->userData );
        delete result;
    }

private:
    const Source& m_source;
    std::string& m_errors;
    std::set<std::string> m_includedOnce; ///< the texts, as a file may go by several names
};

/// The reader, set up for one pass over a source.
class Pass : public glslang::TShader
{
public:
    /// Null when the source is not fit to be read.
    static std::unique_ptr<Pass> Begin( const Source& source, std::string& errors )
    {
        PrepareReader();
        const auto stage = std::ranges::find_if(
            cStages, [&]( const auto& row ) { return source.target.starts_with( row.first ); } );
        if ( stage == std::end( cStages ) )
            errors += "ERROR: unrecognized compiler target '" + source.target + "'\n";
        else if ( CheckBrackets( source.name, source.text, errors ) )
            return std::make_unique<Pass>( source, stage->second );
        return nullptr;
    }

    Pass( const Source& source, EShLanguage language )
        : TShader( language )
        , m_text( source.text.data() )
        , m_length( int( source.text.size() ) )
        , m_name( source.name.c_str() )
    {
        setStringsWithLengthsAndNames( &m_text, &m_length, &m_name, 1 );
        setEntryPoint( IsLibrary( source ) ? "LibraryMain" : source.entryPoint.c_str() );
        setEnvInput( glslang::EShSourceHlsl, language, glslang::EShClientVulkan, cVersion );
        setEnvClient( glslang::EShClientVulkan, glslang::EShTargetVulkan_1_0 );
        setEnvTarget( glslang::EShTargetSpv, glslang::EShTargetSpv_1_0 );
        setEnvTargetHlslFunctionality1(); // keeps the semantics
        setNoStorageFormat( true );       // views tell it
        setDxPositionW( true );
    }

private:
    const char* m_text;
    int m_length;
    const char* m_name;
};

} // namespace

void PrepareReader()
{
    // The preprocessor makes static objects when it first runs. The thread sanitizer cannot see the library's guards of
    // those, so that first run is part of the start, which all threads wait for.
    [[maybe_unused]] static const bool s_isPrepared = []
    {
        glslang::InitializeProcess();
        const Source source{ .text = "float4 main() : SV_Target { return 0; }", .entryPoint = "main" };
        glslang::TShader::ForbidIncluder includer;
        std::string text;
        return Pass( source, EShLangFragment )
                   .preprocess( GetDefaultResources(), cVersion, ENoProfile, false, false, cOptions, &text,
                       includer ) &&
               Pass( source, EShLangFragment ).parse( GetDefaultResources(), cVersion, false, cOptions );
    }();
}

bool Preprocess( Source& source, std::string& errors )
{
    DropByteOrderMark( source.text );
    std::string macros = IsLibrary( source ) ? cRayMacros : "";
    for ( const auto& [name, value] : source.defines )
        macros += "#define " + name + ' ' + value + '\n';

    const auto pass = Pass::Begin( source, errors );
    if ( !pass )
        return false;
    pass->setPreamble( macros.c_str() );
    Includer includer( source, errors );
    std::string text;
    if ( !pass->preprocess(
             GetDefaultResources(), cVersion, ENoProfile, false, false, cOptions, &text, includer ) )
    {
        errors += pass->getInfoLog();
        return false;
    }
    if ( !CheckDeclarations( text, source.name, errors ) )
        return false;
    NameParameters( text );
    CorrectWording( text );
    source.text = ( source.rowMajor ? "#pragma pack_matrix(row_major)\n#line 1\n" : "" ) + text;
    return true;
}

std::optional<Shader> Parse( const Source& source, std::string& errors )
{
    const auto pass = Pass::Begin( source, errors );
    if ( !pass )
        return std::nullopt;
    const std::string prelude = IsLibrary( source ) ? cRayDeclarations : GetPrelude( source.text );
    pass->setPreamble( prelude.c_str() );
    if ( !pass->parse( GetDefaultResources(), cVersion, false, cOptions ) )
    {
        std::string log = pass->getInfoLog();
        constexpr std::string_view cMethod = "'__BI_"; // in front of their names
        if ( const std::size_t at = log.find( cMethod ); at != log.npos )
            log.replace( at, cMethod.size(), "'" );
        errors += log;
        return std::nullopt;
    }

    UnifyTextures( *pass->getIntermediate() );

    Shader shader{ source.name, source.target };
    for ( const std::string& name :
        IsLibrary( source ) ? FindExports( source.text ) : std::vector{ source.entryPoint } )
    {
        std::optional<Function> function = AnalyseFunction( *pass->getIntermediate(), name, errors );
        if ( !errors.empty() )
            return std::nullopt;
        if ( !function )
        {
            errors += "ERROR: " + source.name + ": '" + name + "': entrypoint not found\n";
            return std::nullopt;
        }
        for ( const Binding& binding : function->bindings )
            if ( binding.count > cMostElements )
            {
                errors += "ERROR: " + source.name + ": '" + binding.name + "' : has too many elements\n";
                return std::nullopt;
            }
        shader.functions.push_back( std::move( *function ) );
    }
    AnalyseParameters( *pass->getIntermediate(), shader );
    if ( shader.IsLibrary() )
        return shader;
    std::optional<Spirv> spirv = Translate( *pass, source.name, shader.functions.front(), errors );
    if ( !spirv )
        return std::nullopt;
    shader.spirv = std::move( *spirv );
    return shader;
}

} // namespace Hlsl
