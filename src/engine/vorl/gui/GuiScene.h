#pragma once

#include <vorl/gui/animation/GuiAnimationsSystem.h>
#include <vorl/gui/item/GuiPainter.h>
#include <vorl/gui/item/GuiPoses.h>
#include <vorl/gui/item/GuiRootGroup.h>
#include <vorl/gui/item/GuiTooltipHost.h>
#include <vorl/gui/script/GuiScript.h>
#include <vorl/gui/text/FontCache.h>

namespace Vorl
{

class GuiManager;
class GuiNavigator;

/// The open screens, and what happens to them in a frame. Only what has changed is laid out and drawn anew.
///
///     scene.Update( seconds );
///     renderer.Take( scene.GetDrawList() );
class GuiScene
{
public:
    /// While one lives, what is closed or removed is only hidden; it is destroyed when the last one ends.
    class UpdateScope
    {
    public:
        explicit UpdateScope( GuiScene& scene );
        ~UpdateScope();

        UpdateScope( const UpdateScope& ) = delete;
        UpdateScope& operator=( const UpdateScope& ) = delete;

    private:
        GuiScene& m_scene;
    };

    explicit GuiScene( GuiManager& manager );
    ~GuiScene();

    GuiManager& GetManager() const { return m_manager; }

    /// One frame: input, scripts, animations, callbacks, bindings whose model has changed, layout, drawing.
    void Update( float seconds );

    /// Places what needs it now, for those who cannot wait for the frame.
    void LayOut();

    /// What the last frame shows.
    SharedPtr<const GuiDrawList> GetDrawList() const { return m_painter.GetDrawList(); }

    /// Opens a screen above those of its priority, shows its visible items and lays it out.
    GuiRootGroup& AddScreen(
        SharedPtr<const GuiRootGroupDef> def, UtfStringView name, SharedPtr<GuiModel> model );

    /// Moves a screen above the others of that priority, unless it has it already.
    void SetPriority( GuiRootGroup& screen, float priority );

    /// Closes a screen, or removes an item from its group.
    void Remove( GuiItem& item );

    /// From the back to the front. During an update those that have been closed are still among them.
    const Vector<SharedPtr<GuiRootGroup>>& GetScreens() const { return m_screens; }

    const GuiViewData& GetViewData() const { return m_view; }

    void SetViewSize( Math::Vector2 size );

    /// Has everything laid out and drawn anew.
    void Invalidate();

    /// Where the pointer is, from -1 to 1 with y up.
    Math::Vector2 GetPointer() const { return m_pointer; }

    void SetPointer( Math::Vector2 point ) { m_pointer = point; }

    /// The item whose tooltip opens after a moment; null for none.
    void SetSelectedItem( GuiItem* item ) { m_tooltips.SetItem( item ); }

    GuiItem* GetSelectedItem() const { return m_tooltips.GetItem(); }

    /// The screen of that tooltip, or null.
    GuiRootGroup* GetTooltipScreen() const { return m_tooltips.GetScreen(); }

    int GetPoseSet() const { return m_poses.GetCurrentSet(); }

    /// By GuiItem::GetPoseIndex. Its third column is the item's top left corner in its parent.
    Math::Matrix3 GetPose( int index ) const { return m_poses.Get( index ); }

    GuiNavigator& GetNavigator() { return *m_navigator; }

    GuiScriptHost& GetScriptHost() { return m_scriptHost; }

    GuiAnimationsSystem& GetAnimationsSystem() { return m_animations; }

    /// Has something live until the last UpdateScope ends.
    void KeepDuringUpdate( SharedPtr<void> thing ) { m_kept.push_back( std::move( thing ) ); }

    FontCache& GetFonts() { return m_fonts; }

    GlyphAtlas& GetAtlas() { return m_painter.GetAtlas(); }

private:
    friend class GuiGroup;
    friend class GuiItem;

    /// Has a new item, and all below it, follow the model and be shown.
    void Introduce( GuiItem& top );

    /// Puts a screen above those of its priority.
    void Stack( SharedPtr<GuiRootGroup> screen );
    void RunCallbacks( float seconds );
    void RefreshScreens();
    void DestroyRemoved();

    GuiManager& m_manager;
    GuiViewData m_view;
    Math::Vector2 m_pointer;
    GuiPoses m_poses;
    GuiPainter m_painter;
    FontCache m_fonts;
    GuiTooltipHost m_tooltips{ *this };
    GuiScriptHost m_scriptHost;
    GuiAnimationsSystem m_animations;
    UniquePtr<GuiNavigator> m_navigator;
    Vector<SharedPtr<void>> m_kept;
    Vector<std::weak_ptr<GuiItem>> m_itemsWithCallbacks;
    std::uint64_t m_lastSerial = 0;
    std::uint64_t m_seenTranslations = 0;
    int m_updateDepth = 0;
    Vector<SharedPtr<GuiItem>> m_removed;
    Vector<SharedPtr<GuiRootGroup>> m_screens;
};

} // namespace Vorl
