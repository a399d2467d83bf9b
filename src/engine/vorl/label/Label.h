#pragma once

#include <vorl/gui/definition/GuiBind.h>
#include <vorl/label/GuiComponent.h>
#include <vorl/math/Vector4.h>

namespace Vorl
{

class GuiItem;
class GuiManager;
class GuiModel;
class GuiRootGroup;
class Resource;

/// The screen of one GuiComponent, which is open while this lives. What cannot be opened is reported and shows nothing.
///
///     Label label( gui, component, values );
///     label.Place( component, pointInClipSpace );
class Label
{
public:
    /// The priority of a label of order 0: ordinary screens lie above it.
    static constexpr float cPriority = -1000;

    Label( GuiManager& gui, const GuiComponent& component, const Database& values );
    ~Label();

    Label( const Label& ) = delete;
    Label& operator=( const Label& ) = delete;

    /// False when the component asks for other items by now, or the file that it names has been edited.
    bool IsMadeFrom( const GuiComponent& component ) const;

    /// Null when it has none, or somebody has closed it.
    GuiRootGroup* GetScreen() const;

    /// They count only if its component uses the database.
    void ShowValues( const Database& values );

    /// Takes it to a point in a camera's clip space, and hides it where that is out of sight or not finite.
    void Place( const GuiComponent& component, const Math::Vector4& point );

    /// Whether it is hidden, and neither ShowValues nor Place would change anything.
    bool StaysHidden(
        const GuiComponent& component, const Database& values, const Math::Vector4& point ) const;

private:
    /// Where the screen belongs, and whether it is to be seen there.
    struct Target
    {
        Math::Vector2 offset;
        bool isShown;
    };

    Target FindTarget(
        const GuiRootGroup& screen, const GuiComponent& component, const Math::Vector4& point ) const;
    void SetShown( bool isShown );

    GuiComponent m_source;
    SharedPtr<Resource> m_file; ///< that the source names
    bool m_wasOpened = false;
    SharedPtr<GuiModel> m_model;
    std::weak_ptr<GuiItem> m_screen;
    Math::Vector2 m_ownOffset; ///< as its definition has them
    Math::Vector2 m_ownScale;
    bool m_ownVisibility = true;
    Optional<GuiBind> m_visibilityBind; ///< taken from the screen, which knows nothing of the view
    bool m_isShown = false;
};

} // namespace Vorl
