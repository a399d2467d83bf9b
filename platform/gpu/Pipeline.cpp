#include <platform/gpu/Pipeline.h>

#include <platform/hlsl/Shader.h>

namespace Gpu
{

Program::Program( const Hlsl::Shader& shader, const Hlsl::Function& function, std::string_view code )
    : sourceName( shader.sourceName )
    , name( function.name )
    , code( std::make_shared<const std::string>( code ) )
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
