#include <platform/desktop/Controllers.h>

#include <algorithm>

namespace Desktop
{
namespace
{

using namespace Pads;

constexpr std::pair<SDL_GameControllerButton, std::uint16_t> cButtons[] = {
    { SDL_CONTROLLER_BUTTON_DPAD_UP, XINPUT_GAMEPAD_DPAD_UP },
    { SDL_CONTROLLER_BUTTON_DPAD_DOWN, XINPUT_GAMEPAD_DPAD_DOWN },
    { SDL_CONTROLLER_BUTTON_DPAD_LEFT, XINPUT_GAMEPAD_DPAD_LEFT },
    { SDL_CONTROLLER_BUTTON_DPAD_RIGHT, XINPUT_GAMEPAD_DPAD_RIGHT },
    { SDL_CONTROLLER_BUTTON_START, XINPUT_GAMEPAD_START },
    { SDL_CONTROLLER_BUTTON_BACK, XINPUT_GAMEPAD_BACK },
    { SDL_CONTROLLER_BUTTON_LEFTSTICK, XINPUT_GAMEPAD_LEFT_THUMB },
    { SDL_CONTROLLER_BUTTON_RIGHTSTICK, XINPUT_GAMEPAD_RIGHT_THUMB },
    { SDL_CONTROLLER_BUTTON_LEFTSHOULDER, XINPUT_GAMEPAD_LEFT_SHOULDER },
    { SDL_CONTROLLER_BUTTON_RIGHTSHOULDER, XINPUT_GAMEPAD_RIGHT_SHOULDER },
    { SDL_CONTROLLER_BUTTON_A, XINPUT_GAMEPAD_A },
    { SDL_CONTROLLER_BUTTON_B, XINPUT_GAMEPAD_B },
    { SDL_CONTROLLER_BUTTON_X, XINPUT_GAMEPAD_X },
    { SDL_CONTROLLER_BUTTON_Y, XINPUT_GAMEPAD_Y },
};

constexpr int cTriggerShift = 7;               ///< from 15 bits to 8
constexpr Uint32 cRumbleMilliseconds = 0xFFFF; ///< the longest that there is
constexpr std::uint32_t cHats[] = { cHatCentred, 0, 9000, 4500, 18000, cHatCentred, 13500, cHatCentred, 27000,
    31500, cHatCentred, cHatCentred, 22500 };

std::uint32_t GetProduct( SDL_Joystick* joystick )
{
    return std::uint32_t( SDL_JoystickGetProduct( joystick ) ) << 16 | SDL_JoystickGetVendor( joystick );
}

/// SDL counts down, XInput up.
std::int16_t TurnOver( std::int16_t value )
{
    return std::int16_t( -1 - value );
}

XINPUT_STATE Read( SDL_GameController* pad )
{
    const auto axis = [pad]( SDL_GameControllerAxis number )
    { return SDL_GameControllerGetAxis( pad, number ); };
    XINPUT_STATE state;
    for ( const auto& [button, bit] : cButtons )
        if ( SDL_GameControllerGetButton( pad, button ) )
            state.buttons |= bit;
    state.triggers[0] = std::uint8_t( axis( SDL_CONTROLLER_AXIS_TRIGGERLEFT ) >> cTriggerShift );
    state.triggers[1] = std::uint8_t( axis( SDL_CONTROLLER_AXIS_TRIGGERRIGHT ) >> cTriggerShift );
    state.sticks[0] = { axis( SDL_CONTROLLER_AXIS_LEFTX ), TurnOver( axis( SDL_CONTROLLER_AXIS_LEFTY ) ) };
    state.sticks[1] = { axis( SDL_CONTROLLER_AXIS_RIGHTX ), TurnOver( axis( SDL_CONTROLLER_AXIS_RIGHTY ) ) };
    return state;
}

void Read( SDL_Joystick* from, Joystick& to )
{
    const auto axis = [from]( int number ) { return float( SDL_JoystickGetAxis( from, number ) ) / 32767; };
    to.x = axis( 0 );
    to.y = axis( 1 );
    to.z = axis( 2 );
    to.rz = axis( 3 );
    const unsigned hat = SDL_JoystickNumHats( from ) > 0 ? SDL_JoystickGetHat( from, 0 ) : SDL_HAT_CENTERED;
    to.hat = hat < std::size( cHats ) ? cHats[hat] : cHatCentred;
    const int buttons = std::min( SDL_JoystickNumButtons( from ), int( to.buttons.size() ) );
    for ( int button = 0; button < buttons; ++button )
        to.buttons[std::size_t( button )] = SDL_JoystickGetButton( from, button );
}

} // namespace

Controllers::~Controllers()
{
    for ( const Slot& slot : m_slots )
        if ( slot.controller )
            SDL_GameControllerClose( slot.controller );
    for ( const auto& [id, joystick] : m_joysticks )
        SDL_JoystickClose( joystick );
}

void Controllers::Add( int device )
{
    const auto free = std::ranges::find( m_slots, nullptr, &Slot::controller );
    if ( SDL_IsGameController( device ) && free != m_slots.end() )
    {
        free->controller = SDL_GameControllerOpen( device );
        free->motors = {};
        if ( free->controller )
            GetHost().PlugXInput( std::uint32_t( free - m_slots.begin() ) ).product =
                GetProduct( SDL_GameControllerGetJoystick( free->controller ) );
    }
    else if ( SDL_Joystick* const joystick = SDL_JoystickOpen( device ) )
    {
        const SDL_JoystickID id = SDL_JoystickInstanceID( joystick );
        m_joysticks[id] = joystick;
        GetHost().PlugJoystick( std::uint32_t( id ), { .product = GetProduct( joystick ) } );
    }
}

void Controllers::Remove( SDL_JoystickID id )
{
    for ( Slot& slot : m_slots )
        if ( slot.controller &&
             SDL_JoystickInstanceID( SDL_GameControllerGetJoystick( slot.controller ) ) == id )
        {
            SDL_GameControllerClose( std::exchange( slot.controller, nullptr ) );
            GetHost().UnplugXInput( std::uint32_t( &slot - m_slots.data() ) );
        }
    if ( const auto found = m_joysticks.find( id ); found != m_joysticks.end() )
    {
        SDL_JoystickClose( found->second );
        m_joysticks.erase( found );
        GetHost().UnplugJoystick( std::uint32_t( id ) );
    }
}

void Controllers::Follow()
{
    Host& host = GetHost();
    for ( std::size_t index = 0; index < m_slots.size(); ++index )
    {
        Slot& slot = m_slots[index];
        if ( !slot.controller || !host.slots[index] )
            continue;
        host.slots[index]->state = Read( slot.controller );
        const XINPUT_VIBRATION motors = host.slots[index]->motors;
        if ( std::exchange( slot.motors, motors ) != motors )
            SDL_GameControllerRumble(
                slot.controller, motors.leftMotor, motors.rightMotor, cRumbleMilliseconds );
    }
    for ( const auto& [id, joystick] : m_joysticks )
        if ( const auto found = host.joysticks.find( std::uint32_t( id ) ); found != host.joysticks.end() )
            Read( joystick, found->second );
}

} // namespace Desktop
