#include <vorl/gui/item/GuiShape.h>

namespace Vorl
{

void GuiShape::BeginRun( const GuiDrawRun& run, int pageIndex )
{
    runs.push_back( { run, pageIndex } );
    runs.back().firstIndex = std::uint32_t( indices.size() );
}

std::uint32_t GuiShape::AddVertex( Math::Vector2 position, Math::Vector2 uv, Color color )
{
    vertices.push_back( { position, uv, color } );
    return std::uint32_t( vertices.size() - 1 );
}

void GuiShape::AddTriangle( std::uint32_t a, std::uint32_t b, std::uint32_t c )
{
    for ( const std::uint32_t index : { a, b, c } )
        indices.push_back( index );
    runs.back().indexCount += 3;
}

void GuiShape::AddQuad( std::uint32_t a, std::uint32_t b, std::uint32_t c, std::uint32_t d )
{
    AddTriangle( a, b, c );
    AddTriangle( a, c, d );
}

void GuiShape::AddBox( const Math::Aabb2& box, const Math::Aabb2& uv, Color color )
{
    const std::uint32_t first = AddVertex( box.min, uv.min, color );
    AddVertex( { box.max.x, box.min.y }, { uv.max.x, uv.min.y }, color );
    AddVertex( box.max, uv.max, color );
    AddVertex( { box.min.x, box.max.y }, { uv.min.x, uv.max.y }, color );
    AddQuad( first, first + 1, first + 2, first + 3 );
}

void GuiShape::Clear()
{
    vertices.clear();
    indices.clear();
    runs.clear();
    firstUntinted = -1;
}

} // namespace Vorl
