#include <vorl/gui/item/GuiPainter.h>

#include <ranges>

#include <vorl/gui/item/GuiRootGroup.h>

namespace Vorl
{

/// One that is being drawn, one that waits for that, and one that is being made.
static constexpr std::size_t cKeptLists = 3;

/// Beyond this, a list is copied whole.
static constexpr std::size_t cMostStaleRanges = 1024;

void GuiPainter::NoteChanged( GuiItem& item )
{
    if ( !m_hasNewOrder && item.m_drawn.edition == m_edition )
        m_changed.push_back( &item );
}

void GuiPainter::NoteNewOrder()
{
    m_hasNewOrder = true;
    m_changed.clear();
}

bool GuiPainter::CanPatch() const
{
    return !m_hasNewOrder && m_seenGlyphs == m_atlas.GetChangeCount() &&
           std::ranges::all_of( m_changed,
               []( const GuiItem* item )
               {
                   return item->m_shape.vertices.size() == item->m_drawn.vertices.count &&
                          item->m_shape.indices.size() == item->m_drawn.indices.count &&
                          item->m_shape.runs.size() == item->m_drawn.runs.count;
               } );
}

void GuiPainter::Paint( const Vector<SharedPtr<GuiRootGroup>>& screens, Math::Vector2 viewSize )
{
    if ( !CanPatch() )
    {
        GuiDrawList& list = TakeFreeList( false );
        m_lists.front().edition = ++m_edition;
        list.viewSize = viewSize;
        list.vertices.clear();
        list.indices.clear();
        list.runs.clear();
        for ( const auto& screen : screens )
            Append( *screen, list );
    }
    else if ( !m_changed.empty() )
    {
        GuiDrawList& list = TakeFreeList( true );
        for ( const GuiItem* item : m_changed )
        {
            Write( *item, list );
            for ( KeptList& older : m_lists | std::views::drop( 1 ) )
                if ( older.stale.size() < cMostStaleRanges )
                    older.stale.push_back( item->m_drawn );
                else
                    older.edition = 0;
        }
    }
    m_changed.clear();
    m_hasNewOrder = false;
    m_seenGlyphs = m_atlas.GetChangeCount();
}

template<class T>
static void CopySpan( const Vector<T>& from, Vector<T>& to, GuiDrawRange::Span span )
{
    std::copy_n( from.begin() + span.first, span.count, to.begin() + span.first );
}

GuiDrawList& GuiPainter::TakeFreeList( bool withContent )
{
    // Counted on a copy, whose making and end order this thread behind the one that has let the list go.
    auto free = std::ranges::find_if( m_lists,
        []( const KeptList& kept ) { return SharedPtr<GuiDrawList>( kept.list ).use_count() == 2; } );
    if ( free == m_lists.end() )
    {
        if ( m_lists.size() == cKeptLists )
            m_lists.pop_back();
        free = m_lists.emplace( m_lists.end() );
    }
    const GuiDrawList& newest = *m_lists.front().list;
    GuiDrawList& list = *free->list;
    if ( withContent && free->edition != m_edition )
        list = newest;
    else if ( withContent )
        for ( const GuiDrawRange& range : free->stale )
        {
            CopySpan( newest.vertices, list.vertices, range.vertices );
            CopySpan( newest.indices, list.indices, range.indices );
            CopySpan( newest.runs, list.runs, range.runs );
        }
    free->edition = m_edition;
    free->stale.clear();
    std::rotate( m_lists.begin(), free, free + 1 );
    return list;
}

template<class T>
static GuiDrawRange::Span Grow( Vector<T>& elements, std::size_t count )
{
    elements.resize( elements.size() + count );
    return { std::uint32_t( elements.size() - count ), std::uint32_t( count ) };
}

void GuiPainter::Append( GuiItem& item, GuiDrawList& list )
{
    if ( !item.IsDrawn() )
        return;
    const GuiShape& shape = item.m_shape;
    item.m_drawn = { Grow( list.vertices, shape.vertices.size() ), Grow( list.indices, shape.indices.size() ),
        Grow( list.runs, shape.runs.size() ), m_edition };
    Write( item, list );
    if ( const GuiGroup* group = item.AsGroup() )
        for ( GuiItem* child : group->GetChildren() | std::views::reverse )
            Append( *child, list );
}

/// Upright text that is drawn at the size of its glyphs gets their pixels onto those of the view, and so is sharp.
static void AlignGlyphs( const GuiTransform& transform, GuiVertex* vertices, std::size_t count )
{
    // Sizes are whole pixels, so a glyph may be a little larger or smaller than the text wants it.
    constexpr float cMostDifference = 0.06f;
    // Glyphs of one row that lie half-way between pixels all go the same way.
    const auto round = []( Math::Vector2 place )
    { return Math::Vector2( std::floor( place.x + 0.49f ), std::floor( place.y + 0.49f ) ); };
    if ( transform.xAxis.y != 0 || transform.yAxis.x != 0 ||
         !( transform.xAxis.x > 0 && transform.yAxis.y > 0 ) )
        return;
    for ( GuiVertex* glyph = vertices; glyph + 4 <= vertices + count; glyph += 4 )
    {
        const Math::Vector2 corner = glyph[0].position, size = glyph[2].position - corner;
        const Math::Vector2 texels = ( glyph[2].uv - glyph[0].uv ) * GlyphPage::cSize;
        if ( std::abs( size.x / texels.x - 1 ) > cMostDifference ||
             std::abs( size.y / texels.y - 1 ) > cMostDifference )
            continue;
        const Math::Vector2 start = round( corner ), end = start + round( texels );
        glyph[0].position = start;
        glyph[1].position = { end.x, start.y };
        glyph[2].position = end;
        glyph[3].position = { start.x, end.y };
    }
}

void GuiPainter::Write( const GuiItem& item, GuiDrawList& list )
{
    const GuiDrawRange& range = item.m_drawn;
    const auto getTint = [&]( Math::Vector4 own )
    {
        own.w = std::clamp( own.w + item.m_animated.alpha, 0.0f, 1.0f );
        return item.m_parent ? own * item.m_parent->m_placement.tint : own;
    };

    const GuiTransform& transform = item.m_placement.transform;
    Math::Vector4 tint = getTint( item.m_color );
    for ( std::size_t i = 0; i < range.vertices.count; ++i )
    {
        if ( i == item.m_shape.firstUntinted )
            tint = getTint( Math::Vector4( 1 ) );
        const auto& [position, uv, color] = item.m_shape.vertices[i];
        list.vertices[range.vertices.first + i] = { transform * position, uv,
            { color.r * tint.x, color.g * tint.y, color.b * tint.z, color.a * tint.w } };
    }

    if ( !item.m_shape.runs.empty() && item.m_shape.runs.front().kind == GuiDrawRun::Kind::Text )
        AlignGlyphs( transform, list.vertices.data() + range.vertices.first, range.vertices.count );

    std::uint32_t* index = list.indices.data() + range.indices.first;
    for ( const std::uint32_t own : item.m_shape.indices )
        *index++ = range.vertices.first + own;

    GuiDrawRun* run = list.runs.data() + range.runs.first;
    for ( const GuiShape::Run& own : item.m_shape.runs )
    {
        *run = own;
        run->firstIndex += range.indices.first;
        run->clip = item.m_placement.clip;
        run->item = item.m_serial;
        run->scale = transform.yAxis.Length();
        if ( own.pageIndex >= 0 )
            run->page = m_atlas.GetPage( own.pageIndex );
        ++run;
    }
}

} // namespace Vorl
