#include <platform/hlsl/Dxc.h>

#include <algorithm>
#include <cwchar>
#include <span>

#include <platform/com/Blob.h>
#include <platform/com/WideText.h>
#include <platform/hlsl/ReflectionObjects.h>

namespace Hlsl
{
namespace
{

IDxcBlobEncoding* NewBlob( std::string_view bytes )
{
    return Com::Make<Com::Blob<IDxcBlobEncoding, IDxcBlob>>( std::string( bytes ) ).Detach();
}

class Library final : public Com::Object<IDxcLibrary>
{
public:
    HRESULT CreateBlobWithEncodingFromPinned(
        const void* bytes, UINT32 size, UINT32 codePage, IDxcBlobEncoding** blob ) override
    {
        return CreateBlobWithEncodingOnHeapCopy( bytes, size, codePage, blob );
    }

    HRESULT CreateBlobWithEncodingOnHeapCopy(
        const void* bytes, UINT32 size, UINT32, IDxcBlobEncoding** blob ) override
    {
        *blob = NewBlob( { static_cast<const char*>( bytes ), size } );
        return S_OK;
    }
};

class OperationResult final : public Com::Object<IDxcOperationResult>
{
public:
    explicit OperationResult( Compiled compiled )
        : m_compiled( std::move( compiled ) )
    {
    }

    HRESULT GetStatus( HRESULT* status ) override
    {
        *status = m_compiled.code.empty() ? E_FAIL : S_OK;
        return S_OK;
    }

    HRESULT GetResult( IDxcBlob** code ) override
    {
        *code = NewBlob( m_compiled.code );
        return S_OK;
    }

    HRESULT GetErrorBuffer( IDxcBlobEncoding** errors ) override
    {
        *errors = NewBlob( m_compiled.errors );
        return S_OK;
    }

private:
    const Compiled m_compiled;
};

class Compiler final : public Com::Object<IDxcCompiler2>
{
public:
    HRESULT CompileWithDebug( IDxcBlob* text, LPCWSTR sourceName, LPCWSTR entryPoint, LPCWSTR target,
        LPCWSTR* arguments, UINT32 argumentCount, const DxcDefine* defines, UINT32 defineCount,
        IDxcIncludeHandler* include, IDxcOperationResult** result, LPWSTR* debugName,
        IDxcBlob** debugBlob ) override
    {
        const auto isGiven = [&]( std::wstring_view argument )
        { return std::count( arguments, arguments + argumentCount, argument ) > 0; };
        Source source{ std::string( Com::GetBytes( text ) ), Com::ToUtf8( sourceName ),
            Com::ToUtf8( entryPoint ), Com::ToUtf8( target ), isGiven( L"-Zpr" ) };
        for ( const DxcDefine& define : std::span( defines, defineCount ) )
            source.defines.emplace_back(
                Com::ToUtf8( define.Name ), define.Value ? Com::ToUtf8( define.Value ) : "1" );
        source.include = [include]( const std::string& name ) -> std::optional<std::string>
        {
            ComPtr<IDxcBlob> found;
            if ( !include || FAILED( include->LoadSource( Com::ToWide( "./" + name ).c_str(), &found ) ) ||
                 !found )
                return std::nullopt;
            return std::string( Com::GetBytes( found.Get() ) );
        };
        source.includesBeside = true;

        const Compiled compiled = Compile( source );
        const bool debug = !compiled.code.empty() && isGiven( L"-Zi" );
        if ( debugName )
            *debugName =
                debug
                    ? wcsdup(
                          ( std::to_wstring( std::hash<std::string>()( compiled.code ) ) + L".pdb" ).c_str() )
                    : nullptr;
        if ( debugBlob )
            *debugBlob = debug ? NewBlob( compiled.code ) : nullptr;
        *result = Com::Make<OperationResult>( compiled ).Detach();
        return S_OK;
    }
};

/// A container has one part.
class ContainerReflection final : public Com::Object<IDxcContainerReflection>
{
public:
    HRESULT Load( IDxcBlob* code ) override
    {
        m_shader = ReadCode( Com::GetBytes( code ) );
        return m_shader ? S_OK : E_INVALIDARG;
    }

    HRESULT FindFirstPartKind( UINT32 kind, UINT32* part ) override
    {
        *part = 0;
        return m_shader && kind == DXC_PART_DXIL ? S_OK : E_FAIL;
    }

    HRESULT GetPartReflection( UINT32 part, REFIID iid, void** reflection ) override
    {
        return m_shader && part == 0 ? CreateReflection( *m_shader, iid, reflection ) : E_INVALIDARG;
    }

private:
    std::optional<Shader> m_shader;
};

HRESULT DxcCreateInstance( REFCLSID name, REFIID iid, void** object )
{
    if ( name == CLSID_DxcCompiler )
        return Com::Create<Compiler>( iid, object );
    if ( name == CLSID_DxcLibrary )
        return Com::Create<Library>( iid, object );
    return name == CLSID_DxcContainerReflection ? Com::Create<ContainerReflection>( iid, object )
                                                : E_NOINTERFACE;
}

} // namespace

DxcCreateInstanceProc LoadDxCompiler()
{
    return g_dxCompilerInstalled ? DxcCreateInstance : nullptr;
}

} // namespace Hlsl

void CoTaskMemFree( void* memory )
{
    std::free( memory );
}
