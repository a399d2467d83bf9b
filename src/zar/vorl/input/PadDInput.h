#pragma once

#include <platform/pads/DirectInput.h>

#include <vorl/base/Vector.h>
#include <vorl/input/Pad.h>

namespace Vorl
{

/// A game controller that XInput does not drive. It has two sticks, a hat that counts as the cross of a pad,
/// and 128 buttons from JOYSTICK_FIRST_BUTTON on. It is silent until there is a window, and without a device.
class PadDInput final : public Pad
{
public:
    /// The window may still be to come.
    PadDInput(
        InputContext& context, ControllerId id, Pads::IDirectInput8W& directInput, Win32::HWND window );
    ~PadDInput() override;

    /// Appends the ids of all that are attached.
    static void Discover( Pads::IDirectInput8W& directInput, Vector<ControllerId>& ids );

    /// Whether an id is one of these.
    static bool Drives( const ControllerId& id );

    Math::Vector2 GetStick( std::uint32_t stick ) const override;
    bool IsButtonDown( std::uint32_t code ) const override;

    void Poll() override;
    void HandleWindowMessage( Win32::HWND window, unsigned message ) override;

    void ReleaseAll() override { Change( {} ); }

private:
    void Setup( Win32::HWND window );

    /// Takes a new state, and tells how it differs from the old one.
    void Change( const Pads::DIJOYSTATE2& state );

    std::unique_ptr<Pads::IDirectInputDevice8W> m_device;
    Pads::DIJOYSTATE2 m_state;
    bool m_isSetUp = false;
};

} // namespace Vorl
