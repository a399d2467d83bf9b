#include <contrib/ogre/d3d11/D3D11HLSLProgram.h>

namespace Ogre
{

void D3D11HLSLProgram::createShader( const HlslCode& code )
{
    if ( getStage() != Vorl::ProgramStage::Compute )
        checkGraphicsBindings( code.bindings );
    const auto create = [&]<class Shader>( HRESULT ( ID3D11Device::*function )(
                                               const void*, SIZE_T, ID3D11ClassLinkage*, Shader** ),
                            const String& kind )
    {
        D3D11Device& device = getDevice();
        ComPtr<Shader> shader;
        device.check(
            ( device.getDevice()->*function )( code.bytes.data(), code.bytes.size(), nullptr, &shader ),
            "Cannot create D3D11 " + kind + " shader " + mName + " from microcode." + cErrorDescription );
        m_shader = shader;
    };
    switch ( getStage() )
    {
    case Vorl::ProgramStage::Vertex:
        return create( &ID3D11Device::CreateVertexShader, "vertex" );
    case Vorl::ProgramStage::Fragment:
        return create( &ID3D11Device::CreatePixelShader, "Pixel" );
    case Vorl::ProgramStage::Geometry:
        return create( &ID3D11Device::CreateGeometryShader, "Geometry" );
    default:
        return create( &ID3D11Device::CreateComputeShader, "Compute" );
    }
}

void D3D11HLSLProgram::unloadHighLevelImpl()
{
    m_shader.Reset();
    HlslProgram::unloadHighLevelImpl();
}

} // namespace Ogre
