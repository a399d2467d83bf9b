#pragma once

#include <OgreCommon.h>

#include <contrib/ogre/material/DrawTables.h>
#include <contrib/ogre/render/DrawTarget.h>
#include <vorl/drawing/ViewQueue.h>

namespace Vorl
{

/// How the program wants a view drawn. Shadows of one id take the surfaces of their target in turn, and those that
/// find none are left out.
struct ViewSetup
{
    Ogre::DrawTarget* target = nullptr; ///< it gets a depth buffer, unless its pool says that it wants none
    GroupRange groups;
    std::uint32_t clearedBuffers = Ogre::FBT_COLOUR | Ogre::FBT_DEPTH | Ogre::FBT_STENCIL;
    Ogre::ColourValue clearColour = Ogre::ColourValue::Black;
    float clearDepth = 1;
    std::uint16_t clearStencil = 0;
    DrawTables::Textures textures; ///< by unit, for units that have none of their own
};

} // namespace Vorl
