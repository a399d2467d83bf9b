#include <vorl/base/ComponentMask.h>

#include <stdexcept>

namespace Vorl
{

void ComponentMask::ThrowInvalidPosition()
{
    throw std::out_of_range( "invalid bitset position" );
}

} // namespace Vorl
