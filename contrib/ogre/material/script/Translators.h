#pragma once

#include <contrib/ogre/material/MaterialRecord.h>
#include <contrib/ogre/material/PassRecord.h>
#include <contrib/ogre/material/script/ScriptHost.h>
#include <contrib/ogre/material/script/ScriptNode.h>

/// From the blocks of a script to materials. Each fault is reported with its line, and the rest goes on. All that takes
/// an object of the library needs OgreLock.
namespace Vorl
{

/// Fills a material from a "material" block, in place of its techniques. Textures are only named, in units' records.
void TranslateMaterial(
    const ScriptNode& block, Ogre::Material& material, MaterialRecord& record, ScriptHost& host );

/// The names of the programs that a block and those in it refer to.
std::vector<std::string> ListProgramReferences( const ScriptNode& block );

/// Applies "default_params", or the body of a reference to a program.
void TranslateParameters( const ScriptNode& block, ProgramSlot& program, ScriptHost& host );

/// The constants of a "shared_params" block.
Vector<SharedParameters::Definition> TranslateSharedParameters( const ScriptNode& block );

// The inner blocks. One with a name goes on with its namesake, if there is one.
void TranslateTechnique( const ScriptNode& block, Ogre::Material& material, ScriptHost& host );
void TranslatePass( const ScriptNode& block, Ogre::Technique& technique, ScriptHost& host );
void TranslateTextureUnit( const ScriptNode& block, Ogre::Pass& pass );

/// Has a unit show one texture, or "name_0.ext" and so on. Too many frames are reported, and left out.
void NameTexture( UnitRecord& unit, const std::string& name );
void NameFrames(
    UnitRecord& unit, const std::string& name, std::size_t count, float duration, const ScriptNode& place );

} // namespace Vorl
