#pragma once

#include <vorl/gui/definition/GuiAnimationDef.h>

namespace Vorl
{

class GuiItem;

/// How an animation is played.
struct GuiAnimationInfo
{
    static void Describe( TypeBuilder<GuiAnimationInfo>& type );

    std::int32_t loop = -1; ///< the number of plays; without end when negative
    bool reverse = false;
    bool stay_at_end = true;
    bool random_start = false;
    float multiplier = 1; ///< 2 plays half as fast
};

/// Plays keyframes on one item, from the moment it is made. It ends by itself when the item goes.
class GuiAnimation
{
public:
    /// The definition has at least two keyframes.
    GuiAnimation( const GuiAnimationDef& def, GuiItem& item, const GuiAnimationInfo& info );

    /// True when it has nothing more to play.
    bool Update( float seconds );

    /// Ends it in the end pose.
    void Finish();

    /// Ends it in the pose that it has.
    void Stop() { m_item.reset(); }

    bool IsComplete() const;

    bool IsEndless() const { return m_info.loop < 0 && !IsComplete(); }

private:
    float GetTime( const GuiAnimationFrame& frame ) const;

    /// How many keyframes lie at or before a time.
    std::size_t CountFramesUpTo( float time ) const;
    void ApplyStartFrame( GuiItem& item );
    void ApplyEndFrame( GuiItem& item ) const;

    std::weak_ptr<GuiItem> m_item;
    Vector<SharedPtr<GuiAnimationFrame>> m_frames;
    GuiAnimationInfo m_info;
    float m_length;
    float m_time;
};

} // namespace Vorl
