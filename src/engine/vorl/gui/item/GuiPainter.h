#pragma once

#include <vorl/base/ArrayView.h>
#include <vorl/gui/item/GuiShape.h>
#include <vorl/gui/text/GlyphAtlas.h>

namespace Vorl
{

class GuiItem;
class GuiRootGroup;

/// Makes the draw lists of a scene. As long as the same items are drawn with as many triangles, it only writes
/// those that have changed into a list of an earlier frame that nobody holds any more.
class GuiPainter
{
public:
    /// An item has another place, colour or shape.
    void NoteChanged( GuiItem& item );

    /// Items have come, gone or been hidden.
    void NoteNewOrder();

    void Paint( const Vector<SharedPtr<GuiRootGroup>>& screens, Math::Vector2 viewSize );

    SharedPtr<const GuiDrawList> GetDrawList() const { return m_lists.front().list; }

    GlyphAtlas& GetAtlas() { return m_atlas; }

private:
    struct KeptList
    {
        SharedPtr<GuiDrawList> list = MakeShared<GuiDrawList>();
        std::uint64_t edition = 0;
        Vector<GuiDrawRange> stale; ///< where it differs from the newest
    };

    /// Makes a list that nobody else holds the newest; with `withContent` a copy of the one that was.
    GuiDrawList& TakeFreeList( bool withContent );

    /// Whether all that changed still fit their ranges.
    bool CanPatch() const;
    void Append( GuiItem& item, GuiDrawList& list );
    void Write( const GuiItem& item, GuiDrawList& list );

    GlyphAtlas m_atlas;
    std::uint64_t m_seenGlyphs = 0;
    Vector<KeptList> m_lists{ KeptList() }; ///< the newest first
    Vector<GuiItem*> m_changed;
    bool m_hasNewOrder = true;
    std::uint64_t m_edition = 0; ///< the lists of one edition have each item in the same range
};

} // namespace Vorl
