#include <vorl/decal/DecalVariables.h>

#include <algorithm>

#include <vorl/config/ConfigVariable.h>

namespace Vorl
{

static constexpr int cFlags = 4;

static ConfigVariable<bool> s_debug( "decal_debug", cFlags, false );
static ConfigVariable<int> s_lastProtectedNumber( "decal_last_protected_number", cFlags, 10 );
static ConfigVariable<int> s_maxCount( "decal_max_count", cFlags, 400 );
static ConfigVariable<float> s_maxDistance( "decal_max_distance", cFlags, 0.5f );
static ConfigVariable<float> s_removeTime( "decal_remove_time", cFlags, 1.0f );
static ConfigVariable<int> s_lightLimits( "light_limits", 2, 2 ); // nothing reads it

DecalSettings GetDecalSettings()
{
    return { .debug = s_debug.Get(),
        .lastProtectedNumber = std::size_t( std::max( 0, s_lastProtectedNumber.Get() ) ),
        .maxCount = std::size_t( std::max( 0, s_maxCount.Get() ) ),
        .maxDistance = std::max( 0.0f, s_maxDistance.Get() ),
        .removeTime = std::max( 0.0f, s_removeTime.Get() ) };
}

} // namespace Vorl
