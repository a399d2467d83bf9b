#pragma once

#include <string>

#include <vorl/base/UtfString.h>
#include <vorl/base/Vector.h>

namespace MeshKiln
{

/// The line that tells how the program is called.
inline constexpr const char* Usage = "<in_fbx> <export_mesh> <export_skeleton> <export_collisions> "
                                     "<create_blueprint> <removeBonesWithNoInfualnce>";

/// What is asked for. The switches that the command line leaves out stay as they are here.
struct Options
{
    std::string input;
    bool exportMesh = true;
    bool exportSkeleton = true;
    bool exportCollisions = true;
    bool createBlueprint = false;
    bool removeIdleBones = false;
};

/// The usage, and a line on each argument.
std::string GetHelp();

/// Reads the arguments after the program's name, of which there is at least one. Switches are 1 or 0, "true"
/// or "false". Throws std::runtime_error with a sentence for anything else.
Options ParseCommandLine( const Vorl::Vector<Vorl::UtfString>& arguments );

} // namespace MeshKiln
