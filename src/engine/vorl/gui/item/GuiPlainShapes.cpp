#include <vorl/gui/item/GuiPlainShapes.h>

#include <numbers>

namespace Vorl
{

using Math::Vector2;

/// Of the straight pieces that stand for a quarter of a circle.
static constexpr std::uint32_t cStepsInQuarter = 12;

static Vector2 GetSpoke( float quarters )
{
    const float angle = quarters * std::numbers::pi_v<float> / 2;
    return { std::cos( angle ), std::sin( angle ) };
}

/// Fills the room between two closed outlines of so many vertices, which were added last.
static void JoinOutlines( GuiShape& shape, std::uint32_t count )
{
    const auto second = std::uint32_t( shape.vertices.size() ) - count, first = second - count;
    for ( std::uint32_t i = 0; i < count; ++i )
        shape.AddQuad( first + i, first + ( i + 1 ) % count, second + ( i + 1 ) % count, second + i );
}

GuiSolidRing::GuiSolidRing( const GuiSolidRingDef& def, GuiScene& scene )
    : GuiItemNoTexture( def, scene )
    , m_hole( def.radius > 0 ? std::clamp( def.inner_radius / def.radius, 0.0f, 1.0f ) : 0 )
{
    SetContentSize( Vector2( 2 * std::max( def.radius, 0.0f ) ) );
}

void GuiSolidRing::BuildShape( GuiShape& shape )
{
    shape.BeginRun( { .kind = GuiDrawRun::Kind::Shape, .material = m_material } );
    for ( const float radius : { 1.0f, m_hole } )
        for ( std::uint32_t step = 0; step < 4 * cStepsInQuarter; ++step )
            shape.AddVertex(
                ( GetSpoke( float( step ) / cStepsInQuarter ) * radius + Vector2( 1 ) ) * GetSize() / 2 );
    JoinOutlines( shape, 4 * cStepsInQuarter );
}

bool GuiSolidRing::IsInShape( Vector2 local ) const
{
    const float distance = ( local * 2 / GetSize() - Vector2( 1 ) ).Length();
    return distance >= m_hole && distance <= 1;
}

GuiQuad::GuiQuad( const GuiQuadDef& def, GuiScene& scene )
    : GuiItemNoTexture( def, scene )
    , m_cornerRadius( def.corner_radius )
    , m_hasCutCorners( def.corner_cut != 0 )
    , m_borderColor{ def.border_color.x, def.border_color.y, def.border_color.z, def.border_alpha }
    , m_borderWidth( def.border_width )
{
    SetContentSize( Max( def.size, Vector2() ) );
}

void GuiQuad::AddOutline( GuiShape& shape, float inset, Color color ) const
{
    static constexpr Vector2 cCorners[] = { { 1, 1 }, { -1, 1 }, { -1, -1 }, { 1, -1 } };
    const Vector2 half = GetSize() / 2;
    const float radius = std::max( std::min( { m_cornerRadius, half.x, half.y } ) - inset, 0.0f );
    const std::uint32_t steps = !( m_cornerRadius > 0 ) ? 0 : m_hasCutCorners ? 1 : cStepsInQuarter;
    for ( std::uint32_t corner = 0; corner < 4; ++corner )
    {
        const Vector2 centre = half + cCorners[corner] * ( half - Vector2( inset + radius ) );
        if ( steps == 0 )
            shape.AddVertex( centre, {}, color );
        else
            for ( std::uint32_t step = 0; step <= steps; ++step )
                shape.AddVertex(
                    centre + GetSpoke( float( corner ) + float( step ) / float( steps ) ) * radius, {},
                    color );
    }
}

void GuiQuad::BuildShape( GuiShape& shape )
{
    const float border =
        std::min( { m_borderWidth > 0 ? m_borderWidth : 0, GetSize().x / 2, GetSize().y / 2 } );
    shape.BeginRun( { .kind = GuiDrawRun::Kind::Shape, .material = m_material } );
    AddOutline( shape, border, Color::White );
    const auto count = std::uint32_t( shape.vertices.size() );
    for ( std::uint32_t i = 2; i < count; ++i )
        shape.AddTriangle( 0, i - 1, i );
    if ( border > 0 )
    {
        shape.firstUntinted = count;
        AddOutline( shape, 0, m_borderColor );
        AddOutline( shape, border, m_borderColor );
        JoinOutlines( shape, count );
    }
}

} // namespace Vorl
