#pragma once

#include <utility>

namespace Vorl
{

/// A global object that the compiler initialises and nothing destroys: it works for static constructors and
/// destructors in whatever order they run.
template<class T>
union Undestroyed
{
    template<class... Arguments>
    constexpr explicit Undestroyed( Arguments&&... arguments )
        : object( std::forward<Arguments>( arguments )... )
    {
    }

    ~Undestroyed() {}

    T object;
};

} // namespace Vorl
