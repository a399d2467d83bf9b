#pragma once

#include <contrib/ogre/render/PipelineStateDesc.h>

namespace Vorl
{

class PassRecord;
struct ProgramSlot;

/// How a pass is drawn, for cameras or for shadows. It is made at the first question and kept with the pass.
///
///     const PassState& state = PassState::Of( *entry.pass, isShadowView, entry.flags & PassSubmitEntry::Mirrored );
///     if ( state.vertex )
///         pipeline = backend.createPipelineState( state.desc, declaration, target, type );
struct PassState
{
    /// Any thread may ask. A pass that is drawn in neither is reported once.
    static const PassState& Of( const PassRecord& pass, bool isShadowView, bool isMirrored );

    /// Names the material of a pass that some draws have to leave out, once.
    static void ReportRefusal( const PassRecord& pass );

    /// Tells once of a pass that it reads a unit for which nobody has a texture.
    static void ReportLackingTexture( const PassRecord& pass, std::size_t unit );

    /// Null when it is not drawn: so it is in shadows without a shadow-caster program.
    const ProgramSlot* vertex = nullptr;
    const ProgramSlot* geometry = nullptr;
    const ProgramSlot* fragment = nullptr;
    std::uint32_t number = 0;       ///< by which passes are ordered
    std::uint32_t texturesRead = 0; ///< by the fragment program: a bit for each unit
    bool isTransparent = false;
    bool isInstanced = false;
    bool readsHistory = false; ///< a program asks for the matrices of the last frame
    Ogre::PipelineStateDesc desc;
};

} // namespace Vorl
