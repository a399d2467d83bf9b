#pragma once

#include <map>

#include <SDL_events.h>
#include <SDL_gamecontroller.h>

#include <platform/pads/Host.h>

namespace Desktop
{

/// The pads of the machine: those that SDL knows as game controllers take the slots of XInput, others are joysticks.
class Controllers
{
public:
    ~Controllers();

    /// Brings their state to the program, and what it wants of their motors to them.
    void Follow();

    void Add( int device );
    void Remove( SDL_JoystickID id );

private:
    struct Slot
    {
        SDL_GameController* controller = nullptr;
        Pads::XINPUT_VIBRATION motors;
    };

    std::array<Slot, Pads::XUSER_MAX_COUNT> m_slots;
    std::map<SDL_JoystickID, SDL_Joystick*> m_joysticks;
};

} // namespace Desktop
