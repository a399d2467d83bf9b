#include <contrib/ogre/d3d12/D3D12HlslProgram.h>

#include <contrib/ogre/d3d12/D3D12RootSignature.h>

namespace Ogre
{

void D3D12HlslProgram::createShader( const HlslCode& code )
{
    using enum Vorl::ProgramStage;
    const auto getFor = [&]( Vorl::ProgramStage stage )
    { return getStage() == stage ? &code.bindings : nullptr; };
    if ( getStage() == Compute )
        D3D12RootLayout::forCompute( code.bindings );
    else
        D3D12RootLayout::forGraphics( getFor( Vertex ), getFor( Geometry ), getFor( Fragment ) );
}

} // namespace Ogre
