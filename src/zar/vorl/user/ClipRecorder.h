#pragma once

#include <vorl/base/UtfString.h>
#include <vorl/base/Vector.h>
#include <vorl/user/UserService.h>

namespace Vorl
{

/// How the player's overlay files a highlight.
enum class ClipHighlightKind
{
    Milestone = 1,
    Achievement = 2,
    Incident = 3
};

struct ClipHighlightDefinition
{
    ClipHighlightKind kind = ClipHighlightKind::Milestone;
    UtfString name; ///< also its id
};

/// A group of highlights, such as those of one match. It is open once the platform has confirmed it; until then,
/// and after it was closed, it keeps nothing.
class ClipRecorderSession
{
public:
    virtual ~ClipRecorderSession() = default;

    virtual void OpenGroup() = 0;
    virtual void CloseGroup( bool showSummary ) = 0;

    /// Keeps the seconds around this moment as a clip.
    virtual void SetVideoHighlight(
        const UtfString& id, std::int32_t secondsBefore, std::int32_t secondsAfter ) = 0;
};

/// Marks moments of play for the player to keep as clips.
///
///     recorder.RegisterHighlights( { { ClipHighlightKind::Incident, "crash" } } );
///     if ( ClipRecorderSession* race = recorder.OpenSession( "race" ) )
///         race->OpenGroup();
///     ...
///     race->SetVideoHighlight( "crash", 10, 5 );
class ClipRecorder : public UserService
{
public:
    virtual void RegisterHighlights( const Vector<ClipHighlightDefinition>& definitions ) = 0;

    /// The one session of a name; null before RegisterHighlights, and on a machine that records nothing.
    virtual ClipRecorderSession* OpenSession( const UtfString& name ) = 0;

    /// Gives a session back. It goes once its group is closed and the platform has answered it.
    virtual void CloseSession( const UtfString& name ) = 0;
};

} // namespace Vorl
