#pragma once

#include <string>
#include <vector>

#include <vorl/report/Message.h>

namespace Vorl
{

/// What can be wrong in a script.
enum class ScriptError
{
    StringExpected,
    NumberExpected,
    FewerParametersExpected,
    ObjectNameExpected,
    ObjectAllocation,
    InvalidParameters,
    UnexpectedToken,
    UnsupportedByRenderSystem,
    NonExistingObject
};

/// "file(line): kind: message", or without the message where there is none.
std::string FormatScriptError(
    std::string_view file, unsigned line, std::string_view kind, std::string_view message );

/// A block or a property of a script, with bases and variables worked in. It never changes, so any thread may read it.
struct ScriptNode
{
    std::string word; ///< "material", "depth_write"
    std::string name; ///< of a block
    std::vector<std::string> values;
    std::vector<ScriptNode> children;
    bool isBlock = false;
    bool lacksParts = false; ///< a base or a variable in it does not exist, which has been reported
    std::string file;
    unsigned line = 0;

    /// With a blank between each two.
    std::string JoinValues() const;

    /// Reports one line with its place. Without a text of its own it quotes the block or the property.
    template<class... Parts>
    void Report( ScriptError error, const Parts&... parts ) const
    {
        ReportText( error, Message( parts... ).View() );
    }

    void ReportUnknown() const
    {
        Report( ScriptError::UnexpectedToken, "token \"", word, "\" is not recognized" );
    }

private:
    void ReportText( ScriptError error, std::string_view message ) const;
};

/// How many faults this thread has reported: it grows while something is translated that is not faultless.
std::size_t GetScriptFaultCount();

} // namespace Vorl
