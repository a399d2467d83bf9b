#include <platform/hlsl/Spirv.h>

namespace Hlsl
{

std::string PlaceInputs( Spirv& spirv, const Locations& written )
{
    for ( const auto& [name, word] : spirv.inputs )
    {
        const auto found = written.find( name );
        if ( found == written.end() )
            return name;
        if ( word > 0 )
            spirv.words[word] = found->second;
    }
    return {};
}

} // namespace Hlsl
