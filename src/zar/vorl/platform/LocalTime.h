#pragma once

namespace Vorl
{

/// The time of day on the user's clock.
void GetLocalTimeOfDay( int& hours, int& minutes, int& seconds );

} // namespace Vorl
