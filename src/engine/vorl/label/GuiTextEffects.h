#pragma once

#include <span>

#include <vorl/base/SmallVector.h>
#include <vorl/gui/GuiDrawList.h>
#include <vorl/label/GuiPrograms.h>

/// What text styles leave to whoever draws.
namespace Vorl
{

/// Shadow, glow and stroke, as far as the style has them: the layers that lie behind the text, from the back. Each
/// is the same glyphs in one colour, drawn several times on a circle of its size; a glow has several circles. The scale
/// is how many pixels of the view one of the text is.
SmallVector<GuiLayer, 5> GetEffectLayers( const GuiTextStyleDef& style, Math::Vector2 viewSize, float scale );

/// Writes the colours of a text run with a gradient, from the top of each glyph to its bottom, into a copy of the
/// list's vertices, whose own colours tint it.
void ApplyGradient( const GuiDrawList& list, const GuiDrawRun& run, std::span<GuiVertex> copy );

} // namespace Vorl
