#pragma once

#include <vorl/gui/navigation/GuiNavNode.h>

namespace Vorl
{

/// The content of a list behind its mask, and the scroll bars that move it and show where it is. Positions go from
/// 0 to 1; axis 0 is x.
class GuiScrollArea
{
public:
    /// The item has "mask" and "mask.content_group".
    explicit GuiScrollArea( GuiGroup& item );

    GuiGroup& GetMask() const { return *m_mask; }

    GuiGroup& GetContent() const { return *m_content; }

    /// A positive distance goes back towards the start.
    void ScrollBy( float distance, int axis );
    void ScrollToPosition( float position, int axis );

    /// Brings an entry as near to the middle as the ends allow.
    void CenterOn( const GuiNavNode& node, int axis );

    /// Fits the bars to a content or mask whose size has changed.
    void Refresh();

    /// True when the pointer is on a bar or drags one.
    bool TrackPointer( Math::Vector2 point, const GuiViewData& view );

    /// The left button: it begins a drag. A thumb that is elsewhere jumps there first.
    void Press();

    void Release() { m_draggedAxis = -1; }

    bool IsDragged() const { return m_draggedAxis >= 0; }

    void ForgetPointer() { m_pointedAxis = m_draggedAxis = -1; }

private:
    struct Bar
    {
        GuiGroup* track;
        GuiItem* thumb;

        float GetRoom( int axis ) const
        {
            return Along( track->GetSize(), axis ) - Along( thumb->GetSize(), axis );
        }
    };

    Optional<Bar> FindBar( int axis ) const;
    Math::Aabb2 GetContentExtent() const;

    /// How far the content is moved at position 0 and at 1.
    std::pair<float, float> GetRange( int axis ) const;

    GuiGroup& m_item;
    SharedPtr<GuiGroup> m_mask;
    SharedPtr<GuiGroup> m_content;
    Math::Vector2 m_position;
    Math::Vector2 m_lastMaskSize{ -1 };
    Math::Aabb2 m_lastExtent;
    Math::Vector2 m_pointerInBars;
    int m_pointedAxis = -1;
    int m_draggedAxis = -1;
    float m_grip = 0; ///< where the thumb is held
};

} // namespace Vorl
