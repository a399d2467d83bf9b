#pragma once

#include <vorl/gui/definition/GuiWidgetDefs.h>
#include <vorl/gui/navigation/GuiWidget.h>

namespace Vorl
{

/// A button. With children for the active states it toggles, and with a popup it asks before it acts.
///
///     button.GetActivationCallbacks().Add( [&] { Save(); return false; } );
class GuiButtonNode : public GuiWidget
{
public:
    GuiButtonNode( SharedPtr<const GuiButtonDef> def, GuiGroup& item, GuiNavMachine& machine )
        : GuiWidget( std::move( def ), item, machine, GuiVisualStates::cButton )
    {
    }

    bool HandleInput( GuiInputCode code, float value ) override;
    bool HitTest( Math::Vector2 point, const GuiViewData& view ) override;

    bool IsActive() const { return m_active; }

    /// True when that has changed it.
    bool SetActive( bool active );
    GuiButtonState GetActivatedState() const;

    /// When the last of them answers true, the button does nothing more.
    CallbackList<bool()>& GetActivationCallbacks() { return m_activationCallbacks; }

    CallbackList<bool()>& GetDoubleClickCallbacks() { return m_doubleClickCallbacks; }

protected:
    void OnDetached() override { ClosePopup(); }

private:
    bool Activate();
    void OpenPopup( GuiNavMachineOwner& owner, const GuiButtonDef& def );

    /// False when it was not open.
    bool ClosePopup();

    CallbackList<bool()> m_activationCallbacks;
    CallbackList<bool()> m_doubleClickCallbacks;
    bool m_isPopupOpen = false;
};

} // namespace Vorl
