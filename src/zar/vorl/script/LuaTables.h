#pragma once

#include <vorl/math/Quaternion.h>

struct lua_State;

/// Scripts get vectors and rotations as new tables of numbers: { x = 1, y = 2, z = 3 }.
namespace Vorl
{

void PushAsTable( lua_State* state, const Math::Vector3& vector );
void PushAsTable( lua_State* state, const Math::Quaternion& rotation );

} // namespace Vorl
