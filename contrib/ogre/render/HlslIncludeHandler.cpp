#include <contrib/ogre/render/HlslIncludeHandler.h>

#include <filesystem>

#include <platform/com/WideText.h>

#include <contrib/ogre/texture/ResourceFile.h>

namespace Ogre
{

HRESULT HlslIncludeHandler::LoadSource( LPCWSTR name, IDxcBlob** source )
{
    const std::optional<String> text = find( Com::ToUtf8( name ) );
    if ( !text )
        return E_FAIL;
    ComPtr<IDxcBlobEncoding> blob;
    const HRESULT result =
        m_library->CreateBlobWithEncodingOnHeapCopy( text->data(), UINT32( text->size() ), 0, &blob );
    *source = blob.Detach();
    return result;
}

HRESULT HlslIncludeHandler::Open( D3D_INCLUDE_TYPE, LPCSTR name, LPCVOID, LPCVOID* data, UINT* size )
{
    std::optional<String> text = find( name );
    if ( !text )
        return E_FAIL;
    const String& kept = m_openFiles.emplace_back( std::move( *text ) );
    *data = kept.data();
    *size = UINT( kept.size() );
    return S_OK;
}

HRESULT HlslIncludeHandler::Close( LPCVOID data )
{
    m_openFiles.remove_if( [&]( const String& text ) { return text.data() == data; } );
    return S_OK;
}

std::optional<String> HlslIncludeHandler::find( const String& name )
{
    using std::filesystem::path;
    const path wanted = path( StringUtil::replaceAll( name, "\\", "/" ) ).relative_path().lexically_normal();
    std::optional<String> text = read( wanted );
    if ( !text )
        text = read( ( path( m_program.getSourceFile() ).parent_path() / wanted ).lexically_normal() );
    for ( String rest = wanted; !text && rest.find( '/' ) != rest.npos; )
        text = read( rest.erase( 0, rest.find( '/' ) + 1 ) );
    return text;
}

std::optional<String> HlslIncludeHandler::read( const String& path )
{
    if ( path.starts_with( "../" ) ) // nothing lies above the data
        return std::nullopt;
    std::optional<String> text = Vorl::ReadResourceFile( path, m_program );
    if ( std::ranges::count( m_program.getIncludedFiles(), path ) == 0 )
        m_program.addIncludedFile( path, text.value_or( "" ) );
    return text;
}

} // namespace Ogre
