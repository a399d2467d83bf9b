#pragma once

#include <vorl/base/UnorderedMap.h>
#include <vorl/base/Variant.h>
#include <vorl/base/Vector.h>
#include <vorl/math/Aabb2.h>
#include <vorl/memory/SharedPtr.h>

namespace Vorl
{

class Font;

/// A square picture of 8 bits with glyphs in it. It never changes once it has been handed out.
struct GlyphPage
{
    static constexpr int cSize = 1024;

    Vector<std::uint8_t> pixels; ///< row after row
};

/// Draws glyphs when they are first asked for, and packs them into pages.
///
///     const GlyphAtlas::Entry entry = atlas.Get( font, font.GetGlyph( U'A' ).index, 20, false );
///     Draw( atlas.GetPage( entry.page ), entry.box, entry.uv );
class GlyphAtlas
{
public:
    struct Entry
    {
        int page = -1;   ///< -1 for a glyph that shows nothing
        Math::Aabb2 box; ///< in pixels from the pen
        Math::Aabb2 uv;
    };

    GlyphAtlas();
    ~GlyphAtlas();

    Entry Get( Font& font, std::uint32_t glyph, int pixelSize, bool asDistanceField );

    /// As it is now. When it gains glyphs, another takes its place.
    SharedPtr<const GlyphPage> GetPage( int index );

    int GetPageCount() const { return int( m_pages.size() ); }

    /// Rises whenever a page gains a glyph.
    std::uint64_t GetChangeCount() const { return m_changeCount; }

    /// Starts anew if it has grown far beyond what was in use the last time. With true all entries are void.
    bool ClearIfOvergrown();

private:
    struct Page;

    Entry Add( Font& font, std::uint32_t glyph, int pixelSize, bool asDistanceField );

    Vector<UniquePtr<Page>> m_pages;
    UnorderedMap<std::uint64_t, Entry> m_entries;
    std::uint64_t m_changeCount = 0;
    Optional<int> m_pagesInUse = 0; ///< unknown from a clearing to the next question
};

} // namespace Vorl
