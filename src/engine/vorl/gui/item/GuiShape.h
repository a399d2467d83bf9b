#pragma once

#include <vorl/gui/GuiDrawList.h>

namespace Vorl
{

/// What one item draws, in its own places and before its colour is applied. It is kept from frame to frame.
///
///     shape.BeginRun( { .kind = GuiDrawRun::Kind::Picture, .material = material } );
///     shape.AddBox( { {}, size }, GuiShape::cWholePicture );
struct GuiShape
{
    struct Run : GuiDrawRun
    {
        int pageIndex = -1; ///< in the scene's atlas, whose pages are replaced as they grow
    };

    static constexpr Math::Aabb2 cWholePicture{ { 0, 0 }, { 1, 1 } };

    /// The triangles from here on belong to it.
    void BeginRun( const GuiDrawRun& run, int pageIndex = -1 );

    std::uint32_t AddVertex( Math::Vector2 position, Math::Vector2 uv = {}, Color color = Color::White );
    void AddTriangle( std::uint32_t a, std::uint32_t b, std::uint32_t c );

    /// Four corners in the order in which one goes round them.
    void AddQuad( std::uint32_t a, std::uint32_t b, std::uint32_t c, std::uint32_t d );
    void AddBox( const Math::Aabb2& box, const Math::Aabb2& uv, Color color = Color::White );

    void Clear();

    Vector<GuiVertex> vertices;
    Vector<std::uint32_t> indices;
    Vector<Run> runs;
    std::size_t firstUntinted = -1; ///< from this vertex on the item's own colour and alpha do not count
};

/// Where a shape stands in a draw list.
struct GuiDrawRange
{
    struct Span
    {
        std::uint32_t first = 0;
        std::uint32_t count = 0;
    };

    Span vertices, indices, runs;
    std::uint64_t edition = 0; ///< of the lists that have it there
};

} // namespace Vorl
