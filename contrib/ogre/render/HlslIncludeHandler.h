#pragma once

#include <list>
#include <optional>

#include <platform/com/Object.h>
#include <platform/hlsl/Dxc.h>

#include <contrib/ogre/material/ShaderProgram.h>

namespace Ogre
{

/// Finds what one compilation includes, for either compiler, in the resource groups. "a/b.hlsl" is looked for as
/// it stands, then beside the program's source, then as "b.hlsl".
class HlslIncludeHandler final
    : public Com::Object<IDxcIncludeHandler>
    , public ID3DInclude
{
public:
    /// Only the newer compiler needs a library.
    HlslIncludeHandler( Vorl::ShaderProgram& program, ComPtr<IDxcLibrary> library )
        : m_program( program )
        , m_library( std::move( library ) )
    {
    }

    HRESULT LoadSource( LPCWSTR name, IDxcBlob** source ) override;
    HRESULT Open( D3D_INCLUDE_TYPE type, LPCSTR name, LPCVOID parent, LPCVOID* data, UINT* size ) override;
    HRESULT Close( LPCVOID data ) override;

private:
    std::optional<String> find( const String& name );
    std::optional<String> read( const String& path );

    Vorl::ShaderProgram& m_program;
    const ComPtr<IDxcLibrary> m_library;
    std::list<String> m_openFiles;
};

} // namespace Ogre
