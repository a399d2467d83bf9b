#include <vorl/gui/navigation/GuiScrollArea.h>

#include <vorl/gui/GuiScene.h>

namespace Vorl
{

using Math::Vector2;

static constexpr const char* cBarNames[] = { "horizontal_scroll_bar", "vertical_scroll_bar" };

static SharedPtr<GuiGroup> Share( GuiGroup& item, const char* path )
{
    return std::static_pointer_cast<GuiGroup>( item.FindItemByPath( path )->shared_from_this() );
}

static Vector2 With( Vector2 vector, int axis, float value )
{
    Along( vector, axis ) = value;
    return vector;
}

GuiScrollArea::GuiScrollArea( GuiGroup& item )
    : m_item( item )
    , m_mask( Share( item, "mask" ) )
    , m_content( Share( item, "mask.content_group" ) )
{
    for ( const char* name : cBarNames )
        if ( GuiGroup* track = item.Find<GuiGroup>( name ); track && !track->FindChild( "bar" ) )
            track->LogFault( Message(
                "ERROR: nobody can scroll by ", track->GetFullPath().View(), ", which has no 'bar'" ) );
}

Optional<GuiScrollArea::Bar> GuiScrollArea::FindBar( int axis ) const
{
    GuiGroup* track = m_item.Find<GuiGroup>( cBarNames[axis] );
    if ( GuiItem* thumb = track ? track->FindChild( "bar" ) : nullptr )
        return Bar{ track, thumb };
    return std::nullopt;
}

Math::Aabb2 GuiScrollArea::GetContentExtent() const
{
    return Unite(
        m_content->AllowsOverflow() ? m_content->GetBoundingBox() : Math::Aabb2{ {}, m_content->GetSize() },
        { {}, {} } );
}

std::pair<float, float> GuiScrollArea::GetRange( int axis ) const
{
    const Math::Aabb2 extent = GetContentExtent();
    const float start = Along( extent.min, axis );
    return { start, std::max( start, Along( extent.max, axis ) - Along( m_mask->GetSize(), axis ) ) };
}

void GuiScrollArea::ScrollBy( float distance, int axis )
{
    const auto [start, end] = GetRange( axis );
    ScrollToPosition(
        GetFraction( -Along( m_content->GetOffset(), axis ) - distance - start, end - start ), axis );
}

void GuiScrollArea::ScrollToPosition( float position, int axis )
{
    Along( m_position, axis ) = position = std::clamp( position, 0.0f, 1.0f );
    const auto [start, end] = GetRange( axis );
    m_content->SetOffset( With( m_content->GetOffset(), axis, -std::lerp( start, end, position ) ) );
    if ( const Optional<Bar> bar = FindBar( axis ) )
        bar->thumb->SetOffset( With( bar->thumb->GetOffset(), axis, position * bar->GetRoom( axis ) ) );
}

void GuiScrollArea::CenterOn( const GuiNavNode& node, int axis )
{
    const GuiItem& item = node.GetItem();
    item.GetScene().LayOut();
    const float mask = Along( m_mask->GetSize(), axis ), length = Along( m_content->GetSize(), axis );
    const float alignment =
        GetFraction( Along( m_content->GetAlignmentOffset( m_mask->GetSize() ), axis ), mask );
    // An entry may lie in rows and groups of its own.
    const float middle = Along( m_content->GetViewTransform()
                                    .Undo( item.GetViewTransform() * ( item.GetSize() / 2 ) )
                                    .value_or( Vector2() ),
        axis );
    const float offset =
        std::max( std::min( mask / 2 - middle, -alignment * length ), std::min( 0.0f, mask - length ) );
    ScrollToPosition( GetFraction( offset, mask - length ) - alignment, axis );
    m_content->SetOffset( With( m_content->GetOffset(), axis, offset ) );
}

void GuiScrollArea::Refresh()
{
    const Math::Aabb2 extent = GetContentExtent();
    if ( extent == m_lastExtent && m_mask->GetSize() == m_lastMaskSize )
        return;
    m_lastExtent = extent;
    m_lastMaskSize = m_mask->GetSize();
    for ( const int axis : { 1, 0 } )
        if ( const Optional<Bar> bar = FindBar( axis ) )
        {
            const float mask = Along( m_lastMaskSize, axis ), length = Along( extent.max - extent.min, axis );
            bar->track->SetVisible( length > mask );
            if ( length > mask )
                bar->thumb->SetSize( With(
                    bar->thumb->GetSize(), axis, Along( bar->track->GetSize(), axis ) * mask / length ) );
            ScrollToPosition( length > mask ? Along( m_position, axis ) : 0, axis );
        }
        else if ( Along( m_position, axis ) != 0 )
            ScrollBy( 0, axis ); // no farther than it reaches now
}

bool GuiScrollArea::TrackPointer( Vector2 point, const GuiViewData& view )
{
    m_pointedAxis = -1;
    for ( const int axis : { 0, 1 } )
        if ( const Optional<Bar> bar = FindBar( axis ); bar && bar->track->IsVisible() )
        {
            Vector2 local;
            if ( bar->track->HitTestLocal( point, local, view ) )
                m_pointedAxis = axis;
            Along( m_pointerInBars, axis ) = Along( local, axis );
            if ( axis == m_draggedAxis )
                ScrollToPosition( GetFraction( Along( local, axis ) - m_grip, bar->GetRoom( axis ) ), axis );
        }
    return m_pointedAxis >= 0 || IsDragged();
}

void GuiScrollArea::Press()
{
    const int axis = m_pointedAxis;
    const Optional<Bar> bar = axis >= 0 ? FindBar( axis ) : std::nullopt;
    if ( !bar )
        return;
    const float pointer = Along( m_pointerInBars, axis ), length = Along( bar->thumb->GetSize(), axis );
    const auto getGrip = [&] { return pointer - Along( bar->thumb->GetOffset(), axis ); };
    if ( getGrip() < 0 || getGrip() > length )
        ScrollToPosition( GetFraction( pointer - length / 2, bar->GetRoom( axis ) ), axis );
    m_grip = getGrip();
    m_draggedAxis = axis;
}

} // namespace Vorl
