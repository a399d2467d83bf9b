#include <vorl/platform/LocalTime.h>

#include <ctime>

namespace Vorl
{

void GetLocalTimeOfDay( int& hours, int& minutes, int& seconds )
{
    const std::time_t now = std::time( nullptr );
    std::tm local{};
    localtime_r( &now, &local );
    hours = local.tm_hour;
    minutes = local.tm_min;
    seconds = local.tm_sec;
}

} // namespace Vorl
