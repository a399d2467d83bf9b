#pragma once

#include <contrib/ogre/render/HlslProgram.h>

namespace Ogre
{

/// A program that root parameters can serve. Any other is refused like one that does not compile.
class D3D12HlslProgram final : public HlslProgram
{
public:
    using HlslProgram::HlslProgram;

private:
    void createShader( const HlslCode& code ) override;
};

class D3D12HlslProgramFactory final : public HlslProgramFactory
{
public:
    explicit D3D12HlslProgramFactory( const RenderCapabilities& capabilities )
        : HlslProgramFactory( Api::D3D12, capabilities )
    {
    }

private:
    HlslProgram* createProgram( const HlslProgram::Origin& origin ) override
    {
        return new D3D12HlslProgram( origin, m_compiler );
    }
};

} // namespace Ogre
