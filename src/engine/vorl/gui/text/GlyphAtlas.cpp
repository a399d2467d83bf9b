#include <vorl/gui/text/GlyphAtlas.h>

#include <vorl/gui/text/Font.h>

#include <stb_rect_pack.h>

namespace Vorl
{

/// Empty pixels around a glyph, so that filtering reaches no neighbour.
static constexpr int cGap = 1;

static constexpr int cPagesAlwaysAllowed = 16;

struct GlyphAtlas::Page
{
    Page()
    {
        picture->pixels.resize( GlyphPage::cSize * GlyphPage::cSize );
        stbrp_init_target( &packer, GlyphPage::cSize, GlyphPage::cSize, nodes, GlyphPage::cSize );
    }

    SharedPtr<GlyphPage> picture = MakeShared<GlyphPage>();
    bool isHandedOut = false;
    stbrp_context packer;
    stbrp_node nodes[GlyphPage::cSize];
};

GlyphAtlas::GlyphAtlas() = default;
GlyphAtlas::~GlyphAtlas() = default;

GlyphAtlas::Entry GlyphAtlas::Get( Font& font, std::uint32_t glyph, int pixelSize, bool asDistanceField )
{
    // A face has fewer than 2^16 glyphs.
    const std::uint64_t key =
        std::uint64_t( font.GetSerial() ) << 32 | glyph << 16 | pixelSize << 1 | asDistanceField;
    if ( const auto found = m_entries.find( key ); found != m_entries.end() )
        return found->second;
    return m_entries[key] = Add( font, glyph, pixelSize, asDistanceField );
}

GlyphAtlas::Entry GlyphAtlas::Add( Font& font, std::uint32_t glyph, int pixelSize, bool asDistanceField )
{
    const GlyphBitmap bitmap = font.Render( glyph, pixelSize, asDistanceField );
    stbrp_rect room{};
    room.w = bitmap.width + 2 * cGap;
    room.h = bitmap.height + 2 * cGap;
    if ( bitmap.pixels.empty() || std::max( room.w, room.h ) > GlyphPage::cSize )
        return {};
    while ( m_pages.empty() || !stbrp_pack_rects( &m_pages.back()->packer, &room, 1 ) )
        m_pages.push_back( MakeUnique<Page>() );

    Page& page = *m_pages.back();
    if ( std::exchange( page.isHandedOut, false ) )
        page.picture = MakeShared<GlyphPage>( *page.picture );
    const int left = room.x + cGap, top = room.y + cGap;
    for ( int y = 0; y < bitmap.height; ++y )
        std::copy_n( &bitmap.pixels[y * bitmap.width], bitmap.width,
            &page.picture->pixels[( top + y ) * GlyphPage::cSize + left] );
    ++m_changeCount;

    const Math::Vector2 size( float( bitmap.width ), float( bitmap.height ) ),
        place{ float( left ), float( top ) };
    return { GetPageCount() - 1, { bitmap.corner, bitmap.corner + size },
        { place / GlyphPage::cSize, ( place + size ) / GlyphPage::cSize } };
}

SharedPtr<const GlyphPage> GlyphAtlas::GetPage( int index )
{
    m_pages[index]->isHandedOut = true;
    return m_pages[index]->picture;
}

bool GlyphAtlas::ClearIfOvergrown()
{
    m_pagesInUse = m_pagesInUse.value_or( GetPageCount() );
    if ( GetPageCount() <= std::max( cPagesAlwaysAllowed, 2 * *m_pagesInUse ) )
        return false;
    m_pages.clear();
    m_entries.clear();
    m_pagesInUse.reset();
    return true;
}

} // namespace Vorl
