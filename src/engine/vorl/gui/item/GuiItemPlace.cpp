#include <vorl/gui/item/GuiItem.h>

#include <vorl/gui/GuiScene.h>
#include <vorl/math/Radian.h>

namespace Vorl
{

using Math::Vector2;

static bool IsNear( Vector2 a, Vector2 b )
{
    return std::abs( a.x - b.x ) <= Math::cLengthEpsilon && std::abs( a.y - b.y ) <= Math::cLengthEpsilon;
}

void GuiItem::SetOffset( Vector2 offset )
{
    if ( IsNear( offset, m_offset ) )
        return;
    m_offset = offset;
    SetNeedsUpdate();
}

void GuiItem::SetSize( Vector2 size )
{
    if ( IsNear( size, m_wantedSize ) )
        return;
    m_wantedSize = size;
    SetContentSize( m_contentSize );
}

void GuiItem::SetContentSize( Vector2 size )
{
    m_contentSize = size;
    m_size = GetSizeIn( m_parentSize );
    SetNeedsUpdate();
}

void GuiItem::SetRotation( float degrees )
{
    if ( std::exchange( m_rotation, degrees ) != degrees )
        SetNeedsUpdate();
}

void GuiItem::SetScale( Vector2 scale )
{
    if ( std::exchange( m_scale, scale ) != scale )
        SetNeedsUpdate();
}

void GuiItem::SetAnimated( const GuiAnimatedValues& values )
{
    if ( std::exchange( m_animated, values ).alpha != values.alpha )
        m_scene.m_painter.NoteChanged( *this );
    SetNeedsUpdate();
}

int GuiItem::GetPoseIndex( int poseSet ) const
{
    return m_scene.m_poses.GetIndex( m_poseSlot, poseSet );
}

Vector2 GuiItem::GetAlignmentOffset( Vector2 size ) const
{
    const Vector2 before( m_margin.x, m_margin.y ), behind( m_margin.z, m_margin.w );
    return before - ( before + size + behind ) * m_alignment;
}

Vector2 GuiItem::GetSizeIn( Vector2 parentSize ) const
{
    const Vector2 own = Vector2::Zip( m_wantedSize, m_contentSize,
        []( float wanted, float content ) { return wanted >= 0 ? wanted : content; } );
    return { m_sizeMode & GuiDef::cParentsWidth ? parentSize.x : own.x,
        m_sizeMode & GuiDef::cParentsHeight ? parentSize.y : own.y };
}

GuiTransform GuiItem::GetTransformIn(
    Vector2 parentSize, StackPlace stack, const GuiAnimatedValues& animated ) const
{
    const Vector2 size = GetSizeIn( parentSize );
    Vector2 corner = m_anchor * parentSize + m_offset + GetAlignmentOffset( size );
    if ( stack.axis >= 0 )
        ( stack.axis == 0 ? corner.x : corner.y ) = stack.distance;

    Vector2 turn( 1, 0 );
    if ( const float angle = ( m_rotation + animated.rotation ) * Math::cRadiansPerDegree; angle != 0 )
        turn = { std::cos( angle ), std::sin( angle ) };
    const Vector2 scale = m_scale * animated.scale;
    GuiTransform transform{ turn * scale.x, Vector2( -turn.y, turn.x ) * scale.y, {} };
    const Vector2 pivot = m_alignment * size;
    transform.origin = corner + animated.offset + ( pivot - transform.Turn( pivot ) );
    return transform;
}

void GuiItem::Arrange( Vector2 parentSize, const Placement& parent, StackPlace stack )
{
    m_parentSize = parentSize;
    m_size = GetSizeIn( parentSize );
    const GuiTransform pose = GetTransformIn( parentSize, stack, m_animated );
    m_scene.m_poses.Set( m_poseSlot, pose );

    Placement placement{ parent.transform * pose, parent.tint * m_color, parent.clip,
        parent.restScale * std::abs( m_scale.y ) };
    if ( const GuiGroup* group = AsGroup(); group && group->Clips() )
        placement.clip = Intersect( parent.clip, placement.transform.GetBounds( m_size ) );
    m_needsShape |= placement.restScale != m_placement.restScale; // text needs glyphs of the new size
    const bool hasMoved = std::exchange( m_placement, placement ) != placement;
    const bool hasNewSize = std::exchange( m_arrangedSize, m_size ) != m_size;

    if ( hasNewSize || m_needsShape )
    {
        m_shape.Clear();
        BuildShape( m_shape );
    }
    if ( hasMoved || hasNewSize || m_needsShape )
        m_scene.m_painter.NoteChanged( *this );
    m_needsShape = m_needsUpdate = false;
    ArrangeChildren( hasMoved || hasNewSize );
}

bool GuiItem::IsCutOff() const
{
    const Math::Aabb2 box = GetBox(), &clip = m_placement.clip;
    GuiTransform transform = m_placement.transform;
    transform.origin = transform * box.min;
    const Math::Aabb2 bounds = transform.GetBounds( box.max - box.min );
    return bounds.max.x <= clip.min.x || bounds.max.y <= clip.min.y || bounds.min.x >= clip.max.x ||
           bounds.min.y >= clip.max.y;
}

bool GuiItem::ContainsPoint( Vector2 point, const GuiViewData& view, bool force ) const
{
    const Optional<Vector2> local = m_placement.transform.Undo( view.ToPixels( point ) );
    return ( m_isVisible || force ) && local && Contains( GetBox(), *local );
}

bool GuiItem::HitTest( Vector2 point, const GuiViewData& view ) const
{
    Vector2 local;
    return HitTestLocal( point, local, view );
}

bool GuiItem::HitTestLocal( Vector2 point, Vector2& local, const GuiViewData& view, bool force ) const
{
    const Vector2 pixels = view.ToPixels( point );
    const Optional<Vector2> place = m_placement.transform.Undo( pixels );
    local = place.value_or( Vector2() );
    return place && ( force || ( m_takesHits && IsShownInTree() ) ) && Contains( m_placement.clip, pixels ) &&
           IsInShape( local );
}

} // namespace Vorl
