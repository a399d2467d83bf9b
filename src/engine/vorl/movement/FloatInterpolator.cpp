#include <vorl/movement/FloatInterpolator.h>

#include <algorithm>

#include <vorl/reflection/Explain.h>
#include <vorl/serialization/SerializationArchive.h>

namespace Vorl
{

FloatInterpolator::FloatInterpolator( float from, float to, float duration, Interpolation curve )
    : timer( duration )
    , mode( curve )
    , current( from )
    , start( from )
    , end( to )
{
}

float FloatInterpolator::Update( float dt )
{
    timer.Update( dt );
    // In this order 0 / 0 counts as the start.
    const float time = std::max( 0.0f, std::min( timer.timePassed / timer.timeLimit, 1.0f ) );
    const float share = Math::Ease( time, mode );
    return current = ( 1 - share ) * start + share * end;
}

static bool SerializeInterpolator( SerializationArchive& archive, FloatInterpolator& interpolator )
{
    archive.Serialize( "start", interpolator.start );
    if ( !archive.Serialize( "current", interpolator.current ) && archive.IsLoading() )
        interpolator.current = interpolator.start; // nobody writes it by hand
    archive.Serialize( "end", interpolator.end );
    archive.Serialize( "timer", interpolator.timer );
    archive.Serialize( "mode", interpolator.mode );
    return true;
}

void FloatInterpolator::Describe( TypeBuilder<FloatInterpolator>& type )
{
    Explain( type, "Takes a number from `start` to `end` within the `timeLimit` of its `timer`, along the "
                   "curve `mode`." );
    type.Serializer<&SerializeInterpolator>();
}

static const bool s_filed = FileTypes<FloatInterpolator>();

} // namespace Vorl
