#pragma once

#include <bitset>

#include <platform/win32/Types.h>

#include <vorl/input/Controller.h>

namespace Vorl
{

class InputContext;

/// Turns the window's key and character messages into events, and knows which keys are held. Shift, control
/// and alt are told as their left and right keys; a key that is held is told once.
class Keyboard final : public Controller
{
public:
    explicit Keyboard( InputContext& context );

    ControllerId GetControllerId() const override { return { INPUT_DEVICE_KEYBOARD, 0 }; }

    /// As of the last event about the virtual key.
    bool IsKeyDown( std::uint32_t key ) const { return key < m_keysDown.size() && m_keysDown[key]; }

    /// False when the message is used up.
    bool HandleWindowMessage(
        Win32::HWND window, unsigned message, Win32::WPARAM wParam, Win32::LPARAM lParam );

private:
    void SetKey( std::uint32_t key, bool down );
    void ReleaseIfDown( std::uint32_t key );
    void ResyncKeys();

    /// False unless the code stands for both sides of shift, control or alt.
    bool TrackModifierKey( std::uint32_t code, bool down );
    void CharacterInput( char16_t unit );

    InputContext& m_context;
    std::bitset<256> m_keysDown;
    char16_t m_firstHalf = 0; ///< of a character beyond 16 bits
};

} // namespace Vorl
