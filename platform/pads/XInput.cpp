#include <platform/pads/XInput.h>

#include <platform/pads/Host.h>

namespace Pads
{
namespace
{

std::uint32_t ResultOf( const char* call, std::uint32_t slot )
{
    if ( const HRESULT failure = GetHost().ResultOf( call ) )
        return std::uint32_t( failure );
    if ( slot >= XUSER_MAX_COUNT )
        return ERROR_BAD_ARGUMENTS;
    return GetHost().slots[slot] ? ERROR_SUCCESS : ERROR_DEVICE_NOT_CONNECTED;
}

} // namespace

std::uint32_t XInputGetState( std::uint32_t slot, XINPUT_STATE* state )
{
    const std::uint32_t result = ResultOf( __func__, slot );
    if ( result == ERROR_SUCCESS )
        *state = GetHost().slots[slot]->state;
    return result;
}

std::uint32_t XInputSetState( std::uint32_t slot, const XINPUT_VIBRATION* vibration )
{
    const std::uint32_t result = ResultOf( __func__, slot );
    if ( result == ERROR_SUCCESS )
        GetHost().slots[slot]->motors = *vibration;
    return result;
}

} // namespace Pads
