#pragma once

#include <platform/pads/XInput.h>

#include <vorl/input/Pad.h>

namespace Vorl
{

/// The pad in one of the four slots of XInput; the slot is the index of its id.
class PadXInput final : public Pad
{
public:
    PadXInput( InputContext& context, ControllerId id );

    Math::Vector2 GetStick( std::uint32_t stick ) const override;
    bool IsButtonDown( std::uint32_t code ) const override;
    float GetTrigger( std::uint32_t trigger ) const override;
    void SetVibration( float low, float high ) override;

    void Poll() override;
    void HandleWindowMessage( Win32::HWND window, unsigned message ) override;
    void ReleaseAll() override;

private:
    std::uint32_t GetSlot() const { return std::uint32_t( m_id.index ); }

    void CheckConnection();

    /// Takes a new state, and tells how it differs from the old one.
    void Change( const Pads::XINPUT_STATE& state );

    Pads::XINPUT_STATE m_state;
    bool m_connected = false;
};

} // namespace Vorl
