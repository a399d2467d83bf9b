#include <platform/hlsl/D3DCompiler.h>

#include <platform/com/Blob.h>
#include <platform/hlsl/ReflectionObjects.h>

namespace
{

std::optional<std::string> ReadInclude( ID3DInclude& include, const std::string& name )
{
    const void* bytes = nullptr;
    UINT size = 0;
    if ( FAILED( include.Open( D3D_INCLUDE_LOCAL, name.c_str(), nullptr, &bytes, &size ) ) )
        return std::nullopt;
    std::string text( std::string_view( static_cast<const char*>( bytes ), size ) );
    include.Close( bytes );
    return text;
}

} // namespace

HRESULT D3DCompile( const void* text, SIZE_T size, const char* sourceName, const D3D_SHADER_MACRO* macros,
    ID3DInclude* include, const char* entryPoint, const char* target, UINT flags, UINT, ID3DBlob** code,
    ID3DBlob** errors )
{
    Hlsl::Source source{ std::string( std::string_view( static_cast<const char*>( text ), size ) ),
        sourceName ? sourceName : "", entryPoint ? entryPoint : "", target,
        ( flags & D3DCOMPILE_PACK_MATRIX_ROW_MAJOR ) != 0 };
    for ( ; macros && macros->Name; ++macros )
        source.defines.emplace_back( macros->Name, macros->Definition ? macros->Definition : "" );
    if ( include )
        source.include = [include]( const std::string& name ) { return ReadInclude( *include, name ); };
    source.includesBeside = true;

    const bool tooNew = source.target.find( "_6_" ) != std::string::npos;
    const Hlsl::Compiled compiled =
        tooNew ? Hlsl::Compiled{ {}, "ERROR: unrecognized compiler target '" + source.target + "'\n" }
               : Hlsl::Compile( source );
    const bool failed = compiled.code.empty();
    *code = failed ? nullptr : Com::Make<Com::Blob<>>( compiled.code ).Detach();
    if ( errors )
        *errors = failed ? Com::Make<Com::Blob<>>( compiled.errors ).Detach() : nullptr;
    return failed ? E_FAIL : S_OK;
}

HRESULT D3DReflect( const void* code, SIZE_T size, REFIID iid, void** reflection )
{
    std::optional<Hlsl::Shader> shader = Hlsl::ReadCode( { static_cast<const char*>( code ), size } );
    return shader ? Hlsl::CreateReflection( std::move( *shader ), iid, reflection ) : E_INVALIDARG;
}

HRESULT D3DCreateBlob( SIZE_T size, ID3DBlob** blob )
{
    *blob = Com::Make<Com::Blob<>>( std::string( size, '\0' ) ).Detach();
    return S_OK;
}
