#include <vorl/gui/item/GuiPolyline.h>

namespace Vorl
{

using Math::Vector2;

static Vector2 GetReach( const GuiPolylineDefAbstract& line )
{
    Vector2 reach;
    for ( const Vector2& point : line.points )
        reach = Max( reach, point );
    return reach;
}

/// A band with mitred bends. The picture begins again after `pictureLength`; with 0 it lies once over all of it.
static void AddLine(
    GuiShape& shape, GuiDrawRun run, const GuiPolylineDefAbstract& line, float pictureLength )
{
    // A sharper bend is made thinner, and gets no long spike.
    constexpr float cLongestMitre = 4;

    Vector<Vector2> points = line.points;
    points.erase( std::unique( points.begin(), points.end() ), points.end() );
    if ( points.size() < 2 )
        return;
    run.kind = GuiDrawRun::Kind::Line;
    run.lineType = line.line_type;
    run.repeats = pictureLength > 0;
    shape.BeginRun( run );
    if ( !run.repeats )
        for ( std::size_t i = 1; i < points.size(); ++i )
            pictureLength += ( points[i] - points[i - 1] ).Length();

    float distance = 0;
    for ( std::size_t i = 0; i < points.size(); ++i )
    {
        const Vector2 in = i > 0 ? points[i] - points[i - 1] : points[1] - points[0];
        const Vector2 out = i + 1 < points.size() ? points[i + 1] - points[i] : in;
        const Vector2 along = ( in.Normalized() + out.Normalized() ).Normalized();
        const float mitre = 1 / std::max( Dot( along, in.Normalized() ), 1 / cLongestMitre );
        const Vector2 aside = Vector2( -along.y, along.x ) * ( line.width / 2 * mitre );
        distance += i > 0 ? in.Length() : 0;
        const std::uint32_t left = shape.AddVertex( points[i] - aside, { distance / pictureLength, 0 } );
        const std::uint32_t right = shape.AddVertex( points[i] + aside, { distance / pictureLength, 1 } );
        if ( i > 0 )
            shape.AddQuad( left - 2, left, right, right - 2 );
    }
}

GuiPolyline::GuiPolyline( const GuiPolylineDef& def, GuiScene& scene )
    : GuiImage( def, scene )
    , m_line( def.polyline )
    , m_stretches( def.texture_strech )
{
    SetSize( GetReach( m_line ) );
}

void GuiPolyline::BuildShape( GuiShape& shape )
{
    if ( const Optional<GuiDrawRun> run = GetPictureRun() )
        AddLine( shape, *run, m_line, m_stretches ? 0 : GetPictureSize().x );
}

GuiPolylineNoTexture::GuiPolylineNoTexture( const GuiPolylineNoTextureDef& def, GuiScene& scene )
    : GuiItemNoTexture( def, scene )
    , m_line( def.polyline )
{
    SetSize( GetReach( m_line ) );
}

void GuiPolylineNoTexture::BuildShape( GuiShape& shape )
{
    AddLine( shape, { .material = m_material }, m_line, 0 );
}

} // namespace Vorl
