#pragma once

namespace glslang
{
class TIntermediate;
}

namespace Hlsl
{

/// Between stages go only numbers, and only a bool tells the front side. HLSL has it as the program likes: here a
/// tree gets the types that the card knows, and converts.
void ConvertStageValues( glslang::TIntermediate& tree );

} // namespace Hlsl
