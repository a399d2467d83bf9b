#pragma once

#include <contrib/ogre/material/ProgramSlot.h>

namespace Vorl
{

/// Finds what a script refers to by name. It is asked under OgreLock, so it has loaded them before.
class ScriptHost
{
public:
    /// The program with its defaults; null when there is none.
    virtual const ProgramSlot* FindProgram( const std::string& name ) = 0;

    /// Null when there is none.
    virtual SharedPtr<const SharedParameters> FindSharedSet( const std::string& name ) = 0;

protected:
    ~ScriptHost() = default;
};

} // namespace Vorl
