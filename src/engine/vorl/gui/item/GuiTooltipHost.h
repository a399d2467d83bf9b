#pragma once

#include <memory>

#include <vorl/gui/definition/GuiTooltip.h>

namespace Vorl
{

class GuiItem;
class GuiRootGroup;
class GuiScene;

/// Opens the tooltip of a scene's selected item after a moment, keeps it in its place, and closes it when another is
/// selected or the item is hidden.
class GuiTooltipHost
{
public:
    static constexpr float cDelay = 0.5f;

    explicit GuiTooltipHost( GuiScene& scene )
        : m_scene( scene )
    {
    }

    GuiItem* GetItem() const { return m_item.lock().get(); }

    void SetItem( GuiItem* item );

    GuiRootGroup* GetScreen() const;

    /// After the layout of a frame; what it moves needs another one.
    void Update( float seconds );

private:
    void Open( GuiItem& item );
    void Close();
    void Place( GuiItem& item, GuiRootGroup& screen ) const;

    GuiScene& m_scene;
    std::weak_ptr<GuiItem> m_item;
    std::weak_ptr<GuiItem> m_screen;
    float m_waited = 0;
    bool m_wasOpened = false; ///< also where that has failed
    Math::Vector2 m_pointerAtOpening;
};

} // namespace Vorl
