#pragma once

#include <OgrePrerequisites.h>
#include <OgreSharedPtr.h>

#include <contrib/ogre/material/ProgramParameters.h>

namespace Vorl
{

class ShaderProgram;

/// A program with the values that it runs with. A pass copies the one that has the program's defaults.
struct ProgramSlot
{
    ProgramSlot() = default;

    /// For a program that has been loaded. All its constants are zero.
    explicit ProgramSlot( Ogre::GpuProgramPtr loaded );

    Ogre::GpuProgramPtr program;     ///< null in an empty slot
    ShaderProgram* shader = nullptr; ///< the same, if it is one that the render system can run
    ProgramParameters parameters;
};

} // namespace Vorl
