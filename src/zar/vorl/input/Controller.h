#pragma once

#include <vorl/input/ControllerId.h>

namespace Vorl
{

/// The base of every input device. The input context owns them.
class Controller
{
public:
    virtual ~Controller() = default;

    virtual ControllerId GetControllerId() const = 0;
};

} // namespace Vorl
