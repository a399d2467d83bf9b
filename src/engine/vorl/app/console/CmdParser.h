#pragma once

#include <functional>

#include <vorl/base/IdString.h>
#include <vorl/base/UnorderedMap.h>
#include <vorl/base/UtfString.h>
#include <vorl/base/Vector.h>

namespace Vorl
{

/// What follows a command's name.
using CmdArguments = Vector<UtfString>;

/// Does what a command says. Answers what is wrong with the arguments, or nothing.
using CmdHandler = std::function<UtfString( const CmdArguments& arguments )>;

/// Knows who handles which command.
class CmdParser
{
public:
    /// Answers a handle for UnregisterHandler.
    std::uint64_t RegisterHandler( IdString name, CmdHandler handler );
    void UnregisterHandler( std::uint64_t handle );

    /// Takes a line apart into the command's name, which is removed, and its arguments. An argument with
    /// blanks stands between quotes. Answers the command's handlers in the order in which they came.
    Vector<CmdHandler> Parse( UtfStringView line, UtfString& name, CmdArguments& arguments ) const;

private:
    struct Entry
    {
        std::uint64_t handle;
        CmdHandler handler;
    };

    UnorderedMap<IdString, Vector<Entry>> m_handlers;
    std::uint64_t m_nextHandle = 0;
};

} // namespace Vorl
