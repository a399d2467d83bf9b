#pragma once

#include <vorl/base/ComponentMask.h>

namespace Vorl
{

/// Who works on the components of a store, and on which: the systems of a world.
class ComponentUser
{
public:
    virtual const char* GetName() const = 0;

    /// The components that it only reads, and those that it reads and writes.
    virtual ComponentMask GetReadMask() const = 0;
    virtual ComponentMask GetReadWriteMask() const = 0;

protected:
    ~ComponentUser() = default;
};

} // namespace Vorl
