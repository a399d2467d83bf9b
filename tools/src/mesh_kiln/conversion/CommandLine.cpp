#include "CommandLine.h"

#include <stdexcept>

#include <vorl/io/Path.h>

namespace MeshKiln
{

Options ParseCommandLine( const Vorl::Vector<Vorl::UtfString>& arguments )
{
    Options options{ Vorl::ToSystemPath( arguments[0] ).c_str() };
    bool* const switches[] = { &options.exportMesh, &options.exportSkeleton, &options.exportCollisions,
        &options.createBlueprint, &options.removeIdleBones };
    if ( arguments.size() > 1 + std::size( switches ) )
        throw std::runtime_error( "Too many arguments. Expected: " + std::string( Usage ) );
    for ( std::size_t i = 1; i < arguments.size(); ++i )
    {
        const std::string argument = arguments[i].c_str();
        const bool isOn = argument == "1" || argument == "true";
        if ( !isOn && argument != "0" && argument != "false" )
            throw std::runtime_error(
                "\"" + argument + "\" is neither 1 nor 0. Expected: " + std::string( Usage ) );
        *switches[i - 1] = isOn;
    }
    return options;
}

} // namespace MeshKiln
