#pragma once

#include <contrib/ogre/d3d11/D3D11Device.h>
#include <contrib/ogre/render/HlslProgram.h>

namespace Ogre
{

/// A program with the shader that the device has made of its code.
class D3D11HLSLProgram final
    : public HlslProgram
    , D3D11DeviceChild
{
public:
    D3D11HLSLProgram(
        const Origin& origin, std::shared_ptr<const HlslCompiler> compiler, D3D11Device& device )
        : HlslProgram( origin, std::move( compiler ) )
        , D3D11DeviceChild( device )
    {
    }

    /// Null for no program. Throws for a program of another stage.
    template<class Shader>
    static ComPtr<Shader> getShader( const HlslProgram* program )
    {
        ComPtr<Shader> shader;
        const auto* ours = dynamic_cast<const D3D11HLSLProgram*>( program );
        if ( program && !( ours && ours->m_shader && SUCCEEDED( ours->m_shader.As( &shader ) ) ) )
            OGRE_EXCEPT( Exception::ERR_INVALIDPARAMS,
                "The program " + program->getName() + " is not for that stage" );
        return shader;
    }

private:
    void createShader( const HlslCode& code ) override;
    void unloadHighLevelImpl() override;

    void releaseDeviceObjects() override { m_shader.Reset(); }

    ComPtr<ID3D11DeviceChild> m_shader;
};

class D3D11HLSLProgramFactory final : public HlslProgramFactory
{
public:
    D3D11HLSLProgramFactory( D3D11Device& device, const RenderCapabilities& capabilities )
        : HlslProgramFactory( Api::D3D11, capabilities )
        , m_device( device )
    {
    }

private:
    HlslProgram* createProgram( const HlslProgram::Origin& origin ) override
    {
        return new D3D11HLSLProgram( origin, m_compiler, m_device );
    }

    D3D11Device& m_device;
};

} // namespace Ogre
