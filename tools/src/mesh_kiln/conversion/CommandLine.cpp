#include "CommandLine.h"

#include <stdexcept>

namespace MeshKiln
{

Options ParseCommandLine( std::span<const std::string> arguments )
{
    Options options{ arguments[0] };
    bool* const switches[] = { &options.exportMesh, &options.exportSkeleton, &options.exportCollisions,
        &options.createBlueprint, &options.removeIdleBones };
    arguments = arguments.subspan( 1 );
    if ( arguments.size() > std::size( switches ) )
        throw std::runtime_error( "Too many arguments. Expected: " + std::string( Usage ) );
    for ( std::size_t i = 0; i < arguments.size(); ++i )
    {
        *switches[i] = arguments[i] == "1" || arguments[i] == "true";
        if ( !*switches[i] && arguments[i] != "0" && arguments[i] != "false" )
            throw std::runtime_error(
                "\"" + arguments[i] + "\" is neither 1 nor 0. Expected: " + std::string( Usage ) );
    }
    return options;
}

} // namespace MeshKiln
