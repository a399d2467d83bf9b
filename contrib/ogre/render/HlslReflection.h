#pragma once

#include <contrib/ogre/render/HlslCompiler.h>

namespace Ogre
{

/// All that is kept of compiled code, so that nobody has to look at it again.
struct HlslReflection
{
    HlslCode code;
    Vorl::Vector<Vorl::ShaderConstant>
        constants; ///< of the buffer at b0, by offset; members are "light.colour"
    std::uint32_t constantBufferSize = 0;
};

/// Throws for bytes that are no code of that kind.
HlslReflection reflectHlsl(
    const HlslCompiler& compiler, const HlslProgram& program, String bytes, bool columnMajorMatrices );

} // namespace Ogre
