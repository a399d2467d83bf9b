#pragma once

#include <vorl/base/LogicTimer.h>
#include <vorl/reflection/TypeName.h>

namespace Vorl
{

enum class DissolveDirection : std::int32_t
{
    None,
    Hold, ///< keeps the amount at the component's value
    In,   ///< from 1 to 0
    Out   ///< from 0 to 1
};

/// How far an entity's mesh is dissolved: 0 is whole and 1 is gone. DissolveSystem hands the amount to the
/// material, and removes the component when its fade is over.
struct DissolveComponent
{
    LogicTimer timer{ 0 };
    float value = 0;
    DissolveDirection direction = DissolveDirection::None;

    static void Describe( TypeBuilder<DissolveComponent>& type );
};

} // namespace Vorl
