#pragma once

#include <vorl/base/Color.h>
#include <vorl/base/IdString.h>
#include <vorl/base/Vector.h>
#include <vorl/math/Aabb2.h>
#include <vorl/memory/SharedPtr.h>

namespace Vorl
{

struct GlyphPage;
struct GuiTextStyleDef;

struct GuiVertex
{
    Math::Vector2 position; ///< in pixels of the view, from its top left corner
    Math::Vector2 uv;
    Color color;

    bool operator==( const GuiVertex& ) const = default;
};

/// Triangles that are drawn alike.
struct GuiDrawRun
{
    enum class Kind : std::uint8_t
    {
        Picture,
        Shape,
        Line,
        Text
    };

    Kind kind = Kind::Picture;
    bool repeats = false;      ///< the picture begins again beyond the coordinates 0 and 1
    std::uint8_t lineType = 0; ///< of a line, as its definition has it
    bool isStrip = false; ///< only a part of the picture is shown, whose neighbours must not show through
    int frame = 0;        ///< of the material
    std::uint32_t firstIndex = 0;
    std::uint32_t indexCount = 0;
    IdString material{};                      ///< of all but text
    SharedPtr<const GlyphPage> page{};        ///< of text
    SharedPtr<const GuiTextStyleDef> style{}; ///< the same
    Math::Aabb2 clip{};                       ///< in pixels; nothing is drawn outside
    std::uint64_t item = 0;                   ///< GuiItem::GetSerial
    float scale = 1;                          ///< how many pixels of the view one of the item is
};

/// What one frame of the interface shows, from the back to the front. It never changes while somebody holds it, and
/// may go to another thread.
struct GuiDrawList
{
    Math::Vector2 viewSize;
    Vector<GuiVertex> vertices;
    Vector<std::uint32_t> indices; ///< three for each triangle
    Vector<GuiDrawRun> runs;
};

} // namespace Vorl
