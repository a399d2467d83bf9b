#pragma once

#include <vorl/base/Timer.h>
#include <vorl/reflection/TypeName.h>

namespace Vorl
{

enum class LifeTimeType : std::int32_t
{
    Normal,
    Camera,
    Effect,
    PreDissolve, ///< fades out before its time is up
    PostDissolve ///< fades out afterwards, and stays for that
};

/// A lifetime without a fade. A blueprint that wants one holds the component itself.
struct LifeTimeDesc
{
    float time = 0;
    LifeTimeType type = LifeTimeType::Normal;

    static void Describe( TypeBuilder<LifeTimeDesc>& type );
};

/// LifeTimeSystem removes the entity when its time is up.
struct LifeTimeComponent
{
    Timer time;
    float dissolveTime = 0; ///< the length of the fade, for the kinds that have one
    LifeTimeType type = LifeTimeType::Normal;

    void Unpack( const LifeTimeDesc& description );

    void Pack( LifeTimeDesc& description ) const { description = { time.timeLimit, type }; }

    static void Describe( TypeBuilder<LifeTimeComponent>& type );
};

} // namespace Vorl
