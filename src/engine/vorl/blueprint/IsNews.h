#pragma once

#include <vorl/base/UtfString.h>

namespace Vorl
{

/// True the first time that it gets a text: what is wrong with a blueprint is so for every entity that is made from it.
/// Any thread may ask.
bool IsNews( UtfStringView text );

/// Writes into the log what is wrong with the blueprint that is being spawned, once for each.
void TellOfBlueprint( const char* fault );

} // namespace Vorl
