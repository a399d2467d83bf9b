#pragma once

#include <algorithm>

namespace Vorl
{

/// Removes the elements of an array for which the function holds; the others keep their order.
template<class Container, class Function>
void EraseIf( Container& container, Function function )
{
    container.erase( std::ranges::remove_if( container, function ).begin(), container.end() );
}

} // namespace Vorl
