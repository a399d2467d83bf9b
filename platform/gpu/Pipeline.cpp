#include <platform/gpu/Pipeline.h>

#include <algorithm>

#include <platform/hlsl/Shader.h>

namespace Gpu
{

Program::Program( const Hlsl::Shader& shader, const Hlsl::Function& function, std::string_view code )
    : sourceName( shader.sourceName )
    , name( function.name )
    , countsVertices(
          std::ranges::count( shader.inputs, D3D_NAME_VERTEX_ID, &Hlsl::Parameter::systemValue ) > 0 )
    , codeHash( std::hash<std::string_view>()( code ) )
    , spirv( std::make_shared<const Hlsl::Spirv>( shader.spirv ) )
{
    for ( const Hlsl::Binding& binding : function.bindings )
    {
        const auto kind = GetRegister( binding.GetRegisterKind() );
        const bool typed = binding.type == D3D_SIT_TEXTURE || binding.type == D3D_SIT_UAV_RWTYPED;
        for ( unsigned element = 0; element < binding.count; ++element )
            needs.push_back( { binding.name, kind, binding.slot + element,
                kind == Register::Constants ? binding.constants.size : 0,
                binding.type == D3D_SIT_RTACCELERATIONSTRUCTURE,
                typed ? ViewKind( binding.dimension ) : ViewKind::Unknown } );
    }
}

} // namespace Gpu
