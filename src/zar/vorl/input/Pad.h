#pragma once

#include <platform/win32/Types.h>

#include <vorl/input/Controller.h>
#include <vorl/input/InputCodes.h>
#include <vorl/math/Vector2.h>

namespace Vorl
{

class InputContext;

/// A game pad, joystick or wheel. The input context owns them and polls them once a frame; every change of a
/// value becomes an event, without a dead zone. Queries answer as of the last poll.
class Pad : public Controller
{
public:
    Pad( InputContext& context, ControllerId id )
        : m_context( context )
        , m_id( id )
    {
    }

    ControllerId GetControllerId() const final { return m_id; }

    /// From -1 to 1, with y upwards.
    virtual Math::Vector2 GetStick( std::uint32_t stick ) const = 0;

    virtual bool IsButtonDown( std::uint32_t code ) const = 0;

    /// From 0 to 1.
    virtual float GetTrigger( std::uint32_t /*trigger*/ ) const { return 0; }

    /// The speeds of its two motors, from 0 to 1.
    virtual void SetVibration( float /*low*/, float /*high*/ ) {}

    // For the input context

    virtual void Poll() = 0;
    virtual void HandleWindowMessage( Win32::HWND window, unsigned message ) = 0;

    /// It has gone: tells that nothing is held any more.
    virtual void ReleaseAll() = 0;

protected:
    InputContext& m_context;
    const ControllerId m_id;
};

} // namespace Vorl
