#pragma once

#include <bitset>

#include <vorl/action/ActionMapper.h>
#include <vorl/gui/navigation/GuiNavMachine.h>

namespace Vorl
{

class GuiTypedAhead;

/// When a key that is held acts again. A new one begins with the press.
struct GuiKeyRepeat
{
    bool IsDue( float seconds )
    {
        constexpr float cInterval = 0.1f;
        wait -= seconds;
        if ( wait > 0 )
            return false;
        wait = std::max( wait + cInterval, 0.0f );
        return true;
    }

    float wait = 0.4f;
};

/// Binds keys, pad and mouse to the "GUI_" actions, repeats held directions, and gives all that to a machine.
class GuiActionMapper final : public ActionMapper
{
public:
    GuiActionMapper();

    /// In slow frames, a field may get that key before the machine does.
    bool IsAcceptDown() const { return m_isDown[GUI_ACCEPT]; }

    /// Then no mapper below hears the keyboard.
    void SetTakesKeyboard( bool takes ) { m_takesKeyboard = takes; }

    /// Whether keys or a pad have been used since the pointer last moved.
    bool KeepsSelection() const { return m_keepsSelection; }

    /// For a menu that opens over the game: nothing is held, and the pointer has not moved yet.
    void Restart();

    /// Passes on the input of this frame: first the steps in their order, up to a press that may change what is open.
    void FeedGuiNavInput( GuiNavMachine& machine, GuiScene& scene, float seconds, GuiTypedAhead& typedAhead );

    /// Whether it gets a key, now or in the next frame. The latter is for one whose last press it got.
    bool Hears( std::uint32_t key, bool isAgain ) const;

    /// Whether two keys drive the same action.
    static bool AreAlike( std::uint32_t key, std::uint32_t other );

    /// Notes where the pointer is; true when that is another place than before.
    bool FollowPointer( Math::Vector2 pointer );

    /// Has the machine told where the pointer is, if that is in use, though it has not moved.
    void RepeatPointer() { m_isPointerDue |= !m_keepsSelection; }

    /// From -1 to 1, with y up.
    Math::Vector2 GetPointer() const { return { 2 * m_pointer.x - 1, 1 - 2 * m_pointer.y }; }

    bool OnKey( std::int32_t code, bool pressed ) override;

private:
    /// Answers which codes it has passed on.
    std::bitset<GUI_MOUSE_BUTTON_RIGHT + 1> FeedSteps(
        GuiNavMachine& machine, GuiScene& scene, GuiTypedAhead& typedAhead );
    void MovePointer( GuiNavMachine& machine, GuiScene& scene, Math::Vector2 pointer );
    void FeedRepeats(
        GuiNavMachine& machine, GuiScene& scene, float seconds, const GuiTypedAhead& typedAhead );
    void FeedPointer( GuiNavMachine& machine, const GuiViewData& view );
    void FeedCode( GuiNavMachine& machine, const GuiViewData& view, GuiInputCode code, float value,
        bool isPadA = false );

    /// Whether the pad's A, which has just been pressed, is meant for what the pointer is on.
    bool IsPadClick( GuiNavMachine& machine, const GuiViewData& view );

    GuiKeyRepeat m_repeats[GUI_UP + 1];
    bool m_isDown[GUI_MOUSE_BUTTON_RIGHT + 1] = {};
    Math::Vector2 m_pointer;
    bool m_keepsSelection = true;
    bool m_takesKeyboard = false;
    bool m_isPointerDue = false; ///< the machine has to be told where it is
    bool m_isPadClick = false;   ///< the last press of GUI_ACCEPT was one
};

} // namespace Vorl
