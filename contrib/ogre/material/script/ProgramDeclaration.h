#pragma once

#include <optional>

#include <OgrePrerequisites.h>

#include <contrib/ogre/material/ProgramStage.h>
#include <contrib/ogre/material/script/ScriptNode.h>

namespace Vorl
{

/// The stage that a block such as "vertex_program" declares a program for; nothing for other blocks.
std::optional<ProgramStage> GetDeclaredStage( const ScriptNode& block );

/// What a script says of a program. It points into the script.
struct ProgramDeclaration
{
    /// Nothing, after a report, when it lacks a name or a language.
    static std::optional<ProgramDeclaration> Read( const ScriptNode& block );

    /// Makes it in the library's manager, not loaded yet; null, after a report, when that cannot be. Needs OgreLock.
    Ogre::GpuProgramPtr Create( const std::string& group ) const;

    const ScriptNode* block;
    ProgramStage stage;
    std::string
        language; ///< also "asm", and "unified" for one that stands for the first delegate that is supported
    std::string source;
    std::string syntax;
    std::vector<std::string> delegates;
    std::vector<std::pair<std::string, std::string>> parameters; ///< for the program's own dictionary
    const ScriptNode* defaults = nullptr;                        ///< "default_params"
};

} // namespace Vorl
