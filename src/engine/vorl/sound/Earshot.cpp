#include <vorl/sound/Earshot.h>

#include <vorl/sound/SoundVariables.h>
#include <vorl/sound/definition/SoundDef.h>
#include <vorl/sound/detail/DistanceCurve.h>

namespace Vorl
{

float Earshot::GetDistance( const std::optional<Math::Vector3>& position ) const
{
    if ( !position )
        return 0;
    float distance = std::numeric_limits<float>::infinity();
    for ( const AudioListener& listener : listeners )
        distance = std::min( distance, ( *position - listener.position ).Length() );
    return distance;
}

bool Earshot::Reaches( const SoundDef& definition, float distance ) const
{
    const float reach = DistanceCurve::ComputeReach( definition.referenceDistance, definition.rollOffFactor );
    return isEndless || distance <= std::min( g_soundMaxDistance.Get(), reach );
}

} // namespace Vorl
