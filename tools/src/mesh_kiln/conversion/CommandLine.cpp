#include "CommandLine.h"

#include <stdexcept>

#include <vorl/io/Path.h>

namespace MeshKiln
{

namespace
{

/// In the order of the command line.
constexpr struct
{
    const char* name;
    bool Options::*option;
    const char* effect;
} Switches[] = {
    { "export_mesh", &Options::exportMesh, "writes the geometry to .mesh files" },
    { "export_skeleton", &Options::exportSkeleton, "writes bones and animations to .skeleton files" },
    { "export_collisions", &Options::exportCollisions, "writes meshes named \"collision\" to .nxs files" },
    { "create_blueprint", &Options::createBlueprint, "has ShapeDesk make a blueprint of each mesh" },
    { "removeBonesWithNoInfualnce", &Options::removeIdleBones, "leaves out bones that move no vertex" },
};

} // namespace

std::string GetHelp()
{
    const auto line = []( std::string name, const std::string& text )
    { return "  " + name.append( 28 - name.size(), ' ' ) + text + "\n"; };
    std::string help = Usage + ( "\n\n" + line( "in_fbx", "the scene; its model files appear beside it" ) );
    for ( const auto& [name, option, effect] : Switches )
        help += line( name, effect + std::string( Options().*option ? " (1)" : " (0)" ) );
    return help + "\nSwitches are 1 or 0. Those that are left out have the value in brackets.";
}

Options ParseCommandLine( const Vorl::Vector<Vorl::UtfString>& arguments )
{
    Options options{ Vorl::ToSystemPath( arguments[0] ).c_str() };
    if ( arguments.size() > 1 + std::size( Switches ) )
        throw std::runtime_error( "Too many arguments. Expected: " + std::string( Usage ) );
    for ( std::size_t i = 1; i < arguments.size(); ++i )
    {
        const std::string argument = arguments[i].c_str();
        const bool isOn = argument == "1" || argument == "true";
        if ( !isOn && argument != "0" && argument != "false" )
            throw std::runtime_error(
                "\"" + argument + "\" is neither 1 nor 0. Expected: " + std::string( Usage ) );
        options.*Switches[i - 1].option = isOn;
    }
    return options;
}

} // namespace MeshKiln
