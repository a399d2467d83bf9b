#include <vorl/gui/item/GuiBar.h>

#include <vorl/base/SplitString.h>
#include <vorl/gui/definition/GuiKeyForms.h>
#include <vorl/math/Radian.h>

namespace Vorl
{

using Math::Vector2;

static Vector<float> ParseValues( UtfStringView data )
{
    Vector<float> values;
    for ( const UtfStringView part : SplitStringAnyOf( data, ", ", true ) )
        values.push_back( ReadGuiNumber<float>( part ) );
    return values;
}

GuiBar::GuiBar( const GuiBarDef& def, GuiScene& scene )
    : GuiImage( def, scene )
    , m_values( ParseValues( def.rawData ) )
    , m_direction( def.direction )
    , m_hasStrips( def.material_type == GuiBarDef::MaterialType::Atlas )
    , m_repeats( def.behavior == GuiBarDef::Behavior::Repeat )
{
}

void GuiBar::SetValues( Vector<float> values )
{
    if ( values == m_values )
        return;
    m_values = std::move( values );
    SetNeedsShape();
}

bool GuiBar::SetProperty( UtfStringView key, const ValueVariant& value )
{
    if ( key != "data" )
        return GuiImage::SetProperty( key, value );
    SetValues( ParseValues( GuiValueToText( value ) ) );
    return true;
}

void GuiBar::BuildShape( GuiShape& shape )
{
    using enum GuiBarDef::Direction;
    Optional<GuiDrawRun> run = GetPictureRun();
    if ( !run || m_values.empty() )
        return;
    run->repeats = m_repeats;
    run->isStrip = m_hasStrips && m_values.size() > 1;
    shape.BeginRun( *run );

    // Worked out for a bar that lies along x.
    const auto orient = [this]( Vector2 v )
    { return m_direction == Up || m_direction == Down ? Vector2( v.y, v.x ) : v; };
    const Vector2 size = orient( GetSize() );
    const float pictureLength = orient( GetPictureSize() ).x;
    const float stripWidth = m_hasStrips ? 1 / float( m_values.size() ) : 1;
    // Filtering reaches half a texel.
    const float inset = run->isStrip ? 0.5f / std::max( orient( GetPictureSize() ).y, 1.0f ) : 0;
    float done = 0;
    for ( std::size_t i = 0; i < m_values.size(); ++i )
    {
        const float part = m_values[i] > 0 ? std::min( m_values[i], 1 - done ) : 0;
        const float start = m_direction == Left || m_direction == Up ? 1 - done - part : done;
        const float strip = m_hasStrips ? float( i ) * stripWidth : 0;
        const float repetitions = m_repeats && pictureLength > 0 ? part * size.x / pictureLength : 1;
        shape.AddBox( { orient( { start * size.x, 0 } ), orient( { ( start + part ) * size.x, size.y } ) },
            { orient( { 0, strip + inset } ), orient( { repetitions, strip + stripWidth - inset } ) } );
        done += part;
    }
}

GuiCircleBar::GuiCircleBar( const GuiCircleBarDef& def, GuiScene& scene )
    : GuiImage( def, scene )
    , m_angle( def.angle )
{
}

void GuiCircleBar::SetAngle( float degrees )
{
    if ( std::exchange( m_angle, degrees ) != degrees )
        SetNeedsShape();
}

bool GuiCircleBar::SetProperty( UtfStringView key, const ValueVariant& value )
{
    if ( key != "angle" )
        return GuiImage::SetProperty( key, value );
    SetAngle( GuiValueToNumber( value ) );
    return true;
}

void GuiCircleBar::BuildShape( GuiShape& shape )
{
    const Optional<GuiDrawRun> run = GetPictureRun();
    if ( !run || !( std::abs( m_angle ) > 0 ) )
        return;
    shape.BeginRun( *run );
    const auto addVertex = [&]( Vector2 uv ) { return shape.AddVertex( uv * GetSize(), uv ); };
    const std::uint32_t centre = addVertex( Vector2( 0.5f ) );
    addVertex( { 0.5f, 0 } );
    // A fan to the edge of the picture, with a spoke at each corner that it passes.
    for ( const float corner : { 45.0f, 135.0f, 225.0f, 315.0f, 360.0f } )
    {
        const float angle =
            std::copysign( std::min( corner, std::abs( m_angle ) ), m_angle ) * Math::cRadiansPerDegree;
        const Vector2 spoke( std::sin( angle ), -std::cos( angle ) );
        const std::uint32_t tip = addVertex(
            Vector2( 0.5f ) + spoke / ( 2 * std::max( std::abs( spoke.x ), std::abs( spoke.y ) ) ) );
        shape.AddTriangle( centre, tip - 1, tip );
        if ( corner >= std::abs( m_angle ) )
            break;
    }
}

} // namespace Vorl
