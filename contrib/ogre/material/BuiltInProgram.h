#pragma once

#include <OgreCommon.h>
#include <OgreGpuProgram.h>

namespace Vorl
{

/// Compiles a program whose HLSL source is part of the engine. Nobody finds it by its name, which only reports tell.
///
///     CompileBuiltInProgram( "bake", Ogre::GPT_COMPUTE_PROGRAM, cSource, { { "target", "cs_5_0" } } );
Ogre::GpuProgramPtr CompileBuiltInProgram( const Ogre::String& name, Ogre::GpuProgramType type,
    const char* source, const Ogre::NameValuePairList& parameters );

} // namespace Vorl
