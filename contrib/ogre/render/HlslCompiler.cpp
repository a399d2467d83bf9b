#include <contrib/ogre/render/HlslCompiler.h>

#include <platform/com/Blob.h>
#include <platform/com/WideText.h>
#include <platform/hlsl/D3DCompiler.h>

#include <contrib/ogre/render/HlslIncludeHandler.h>
#include <vorl/base/SplitString.h>
#include <vorl/io/NativeFilePosix.h>
#include <vorl/io/Path.h>
#include <vorl/platform/UserFolder.h>
#include <vorl/report/Message.h>
#include <vorl/report/Report.h>

namespace Ogre
{

namespace
{

/// For debuggers of the card. A file that cannot be written is only logged.
void writeDebugFile( const wchar_t* name, std::string_view bytes )
{
    Vorl::UtfString path = Vorl::ToNativePath( Vorl::GetUserFolderPath() );
    Vorl::AppendPath( path, "PDB" );
    Vorl::CreateDirectories( path );
    Vorl::AppendPath( path, Com::ToUtf8( name ) );
    Vorl::NativeFilePosix file;
    if ( file.Open( path, Vorl::FileMode::Create ) == 1 )
        file.Write( bytes.data(), std::ssize( bytes ) );
}

ComPtr<IDxcBlobEncoding> pin( IDxcLibrary& library, const String& bytes )
{
    ComPtr<IDxcBlobEncoding> blob;
    if ( FAILED(
             library.CreateBlobWithEncodingFromPinned( bytes.data(), UINT32( bytes.size() ), 0, &blob ) ) )
        OGRE_EXCEPT( Exception::ERR_RENDERINGAPI_ERROR, "Unable to create DXC blob" );
    return blob;
}

} // namespace

std::vector<std::pair<String, String>> parseHlslDefines( std::string_view text )
{
    std::vector<std::pair<String, String>> defines;
    for ( std::string_view item : Vorl::SplitStringAnyOf( text, ";,", true ) )
    {
        item.remove_prefix( std::min( item.find_first_not_of( '=' ), item.size() ) );
        const std::size_t sign = item.find( '=' );
        if ( !item.empty() )
            defines.emplace_back( item.substr( 0, sign ), sign == item.npos ? "1" : item.substr( sign + 1 ) );
    }
    return defines;
}

HlslCompiler::HlslCompiler( HlslProgramFactory::Api api, const RenderCapabilities& capabilities )
    : m_apiName( api == HlslProgramFactory::Api::D3D11 ? "D3D11" : "D3D12" )
    , m_capabilities( capabilities )
{
    if ( api == HlslProgramFactory::Api::D3D11 )
        return;
    m_dxcCreateInstance = Hlsl::LoadDxCompiler();
    if ( !m_dxcCreateInstance )
        OGRE_EXCEPT( Exception::ERR_RENDERINGAPI_ERROR, "Unable to initialize dxcompiler.dll support" );
}

template<class Interface>
ComPtr<Interface> HlslCompiler::createDxc( REFCLSID name, const char* what ) const
{
    ComPtr<Interface> object;
    if ( FAILED( m_dxcCreateInstance( name, IID_PPV_ARGS( &object ) ) ) )
        OGRE_EXCEPT(
            Exception::ERR_RENDERINGAPI_ERROR, "Unable to create DXC " + String( what ) + " instance" );
    return object;
}

String HlslCompiler::compile( HlslProgram& program, const Settings& settings ) const
{
    Result result = m_capabilities.shaderModel63 ? compileWithDxc( program, settings )
                                                 : compileWithFxc( program, settings );
    if ( !result.code.empty() )
        return std::move( result.code );
    StringUtil::trim( result.errors );
    Vorl::Assert( Vorl::Message( "Failed to compile shader: `", program.getName(), "`: ", result.errors ) );
    OGRE_EXCEPT( Exception::ERR_RENDERINGAPI_ERROR, "Cannot assemble " + String( m_apiName ) +
                                                        " high-level shader " + program.getName() +
                                                        " Errors:\n" + result.errors );
}

HlslCompiler::Result HlslCompiler::compileWithDxc( HlslProgram& program, const Settings& settings ) const
{
    // These objects serve one thread at a time, so each compilation has its own.
    const auto compiler = createDxc<IDxcCompiler2>( CLSID_DxcCompiler, "compiler" );
    const auto library = createDxc<IDxcLibrary>( CLSID_DxcLibrary, "library" );

    std::vector<std::pair<std::wstring, std::wstring>> texts;
    for ( const auto& [name, value] : parseHlslDefines( program.getPreprocessorDefines() ) )
        texts.emplace_back( Com::ToWide( name ), Com::ToWide( value ) );
    std::vector<DxcDefine> defines;
    for ( const auto& [name, value] : texts )
        defines.push_back( { name.c_str(), value.c_str() } );
    LPCWSTR arguments[] = { settings.columnMajorMatrices ? L"-Zpc" : L"-Zpr", L"-Zi", L"-Zss", L"-Od" };

    ComPtr<IDxcOperationResult> result;
    LPWSTR debugName = nullptr;
    ComPtr<IDxcBlob> debugBlob;
    if ( FAILED( compiler->CompileWithDebug( pin( *library.Get(), program.getSource() ).Get(),
             Com::ToWide( program.getSourceFile() ).c_str(), Com::ToWide( settings.entryPoint ).c_str(),
             Com::ToWide( settings.target ).c_str(), arguments, UINT32( std::size( arguments ) ),
             defines.data(), UINT32( defines.size() ),
             Com::Make<HlslIncludeHandler>( program, library ).Get(), &result, &debugName, &debugBlob ) ) )
        return { {}, "the compiler did not run" };
    if ( debugName && debugBlob )
        writeDebugFile( debugName, Com::GetBytes( debugBlob.Get() ) );
    CoTaskMemFree( debugName );

    ComPtr<IDxcBlob> code;
    ComPtr<IDxcBlobEncoding> errors;
    if ( HRESULT status; SUCCEEDED( result->GetStatus( &status ) ) && SUCCEEDED( status ) )
        result->GetResult( &code );
    else
        result->GetErrorBuffer( &errors );
    return { String( Com::GetBytes( code.Get() ) ), String( Com::GetBytes( errors.Get() ) ) };
}

HlslCompiler::Result HlslCompiler::compileWithFxc( HlslProgram& program, const Settings& settings ) const
{
    const auto defines = parseHlslDefines( program.getPreprocessorDefines() );
    std::vector<D3D_SHADER_MACRO> macros{ { "SHADER_MODEL_5", "1" } };
    for ( const auto& [name, value] : defines )
        macros.push_back( { name.c_str(), value.c_str() } );
    macros.push_back( {} );
    const UINT flags = ( settings.columnMajorMatrices ? D3DCOMPILE_PACK_MATRIX_COLUMN_MAJOR
                                                      : D3DCOMPILE_PACK_MATRIX_ROW_MAJOR ) |
                       ( settings.backwardsCompatibility ? D3DCOMPILE_ENABLE_BACKWARDS_COMPATIBILITY : 0 );

    ComPtr<ID3DBlob> code;
    ComPtr<ID3DBlob> errors;
    D3DCompile( program.getSource().data(), program.getSource().size(), program.getSourceFile().c_str(),
        macros.data(), Com::Make<HlslIncludeHandler>( program, nullptr ).Get(), settings.entryPoint.c_str(),
        settings.target.c_str(), flags, 0, &code, &errors );
    return { String( Com::GetBytes( code.Get() ) ), String( Com::GetBytes( errors.Get() ) ) };
}

void HlslCompiler::reflect( const String& code, REFIID iid, void** reflection ) const
{
    if ( !m_capabilities.shaderModel63 )
    {
        D3DReflect( code.data(), code.size(), iid, reflection );
        return;
    }
    const auto container =
        createDxc<IDxcContainerReflection>( CLSID_DxcContainerReflection, "container reflection" );
    const auto blob = pin( *createDxc<IDxcLibrary>( CLSID_DxcLibrary, "library" ).Get(), code );
    if ( UINT32 part; SUCCEEDED( container->Load( blob.Get() ) ) &&
                      SUCCEEDED( container->FindFirstPartKind( DXC_PART_DXIL, &part ) ) )
        container->GetPartReflection( part, iid, reflection );
}

} // namespace Ogre
