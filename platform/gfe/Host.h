#pragma once

#include <array>
#include <functional>
#include <map>
#include <set>
#include <string>
#include <vector>

#include <platform/gfe/Gfe.h>

namespace Gfe
{

/// The overlay behind the calls. Requests stay pending until a test answers them:
///
///     Host& host = GetHost();
///     host.Reset();
///     host.installed = true;
///     ...
///     host.Answer( 0, -1 );
///     host.AnswerAll();
///     EXPECT_EQ( host.clips.size(), 1u );
struct Host
{
    struct Request
    {
        std::string name; ///< "RequestPermissions", "Configure", "OpenGroup" and so on
        Handle handle;
        std::function<void()> carryOut;
        Completion completion;
        void* context;
    };

    struct HighlightKind
    {
        std::uint32_t tags;
        std::uint32_t significance;
        std::string name; ///< in the default locale

        bool operator==( const HighlightKind& ) const = default;
    };

    struct Clip
    {
        std::string group;
        std::string highlight;
        std::int32_t startOffset;
        std::int32_t endOffset;

        bool operator==( const Clip& ) const = default;
    };

    /// Ends a pending request; with a status of success it is carried out first.
    void Answer( std::size_t index, Status status = 0 );

    /// Answers the oldest request until none is left, also those that completions send.
    void AnswerAll( Status status = 0 );

    void Reset();

    bool installed = false;
    int openHandles = 0;
    std::string appName;
    std::array<Permission, 3> permissions{ Permission::MustAsk, Permission::MustAsk, Permission::MustAsk };

    std::vector<Request> pending; ///< the oldest first

    std::map<std::string, HighlightKind> highlights; ///< by their ids
    std::set<std::string> openGroups;
    std::vector<Clip> clips;
    std::vector<std::string> summaries; ///< the groups that were shown
};

Host& GetHost();

} // namespace Gfe
