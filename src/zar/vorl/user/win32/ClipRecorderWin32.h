#pragma once

#include <optional>

#include <vorl/base/Map.h>
#include <vorl/user/win32/ClipRecorderSessionWin32.h>

namespace Vorl
{

/// Clips as the highlights of GeForce Experience. Where that is not installed, there are no sessions.
class ClipRecorderWin32 final : public ClipRecorder
{
public:
    explicit ClipRecorderWin32( const UtfString& applicationName )
        : m_applicationName( applicationName )
    {
    }

    ~ClipRecorderWin32() override;

    /// Ends the sessions that were given back and are at rest.
    void Update( float seconds ) override;

    /// A second call adds to the first.
    void RegisterHighlights( const Vector<ClipHighlightDefinition>& definitions ) override;
    ClipRecorderSession* OpenSession( const UtfString& name ) override;
    void CloseSession( const UtfString& name ) override;

private:
    struct Definition
    {
        UtfString id;
        std::uint32_t tags;
    };

    struct Session
    {
        UniquePtr<ClipRecorderSessionWin32> session;
        bool isClosing = false;
    };

    struct ConfigureCall;

    /// Answers the scopes for which the player has to be asked.
    Vector<Gfe::Scope> Create();
    void AddHighlightDefinition( ClipHighlightKind kind, const UtfString& name );
    void ConfigureHighlights();
    void OnHighlightsConfigured( Gfe::Status status );

    UtfString m_applicationName;
    Gfe::Handle m_handle = nullptr;
    Vector<Definition> m_definitions;
    int m_retries = 0;
    Map<UtfString, Session> m_sessions;
    std::optional<RequestLink> m_requests{ std::in_place };
};

} // namespace Vorl
