#pragma once

#include <vorl/gui/animation/GuiAnimation.h>

namespace Vorl
{

/// The animations that were started together under one name.
class GuiAnimationGroup
{
public:
    bool IsComplete() const;

    /// Whether one of them plays without end.
    bool IsEndless() const;
    void Finish();
    void Stop();

private:
    friend class GuiAnimationsSystem;

    Vector<SharedPtr<GuiAnimation>> m_animations;
    UtfString m_name;
    std::uint64_t m_owner = 0; ///< the serial of the item
};

/// The running animations of a scene, in the order in which they started. What is done leaves it.
///
///     item.StartAnimationGroup( *item.FindAnimationGroup( "pulse" ), { .loop = 3 } );
class GuiAnimationsSystem
{
public:
    /// Null for a definition of fewer than two keyframes.
    SharedPtr<GuiAnimation> StartAnimation(
        const GuiAnimationDef& def, GuiItem& item, const GuiAnimationInfo& info );

    /// Members without item, definition or second keyframe are left out. One that plays without end takes the place of
    /// such a one of the same name on that item.
    SharedPtr<GuiAnimationGroup> StartGroupAnimation(
        const GuiAnimationGroupDef& def, GuiItem& owner, const GuiAnimationInfo& info );

    /// Stops the running groups of a name that were started on an item.
    void StopGroups( UtfStringView name, const GuiItem& owner, bool onlyEndless = false );

    void Update( float seconds );

    bool IsIdle() const { return m_running.empty() && m_groups.empty(); }

private:
    Vector<SharedPtr<GuiAnimation>> m_running;
    Vector<SharedPtr<GuiAnimationGroup>> m_groups;
};

} // namespace Vorl
