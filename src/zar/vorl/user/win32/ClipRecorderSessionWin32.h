#pragma once

#include <platform/gfe/Gfe.h>

#include <vorl/base/Variant.h>
#include <vorl/user/ClipRecorder.h>
#include <vorl/user/Request.h>

namespace Vorl
{

/// A group of highlights in GeForce Experience.
class ClipRecorderSessionWin32 final : public ClipRecorderSession
{
public:
    ClipRecorderSessionWin32( const UtfString& groupId, Gfe::Handle handle )
        : m_groupId( groupId )
        , m_handle( handle )
    {
    }

    void OpenGroup() override;
    void CloseGroup( bool showSummary ) override;
    void SetVideoHighlight(
        const UtfString& id, std::int32_t secondsBefore, std::int32_t secondsAfter ) override;

    /// Whether its group is closed and all its requests are answered.
    bool IsAtRest() const { return !m_isOpen && !m_requests.HasPending(); }

private:
    void SendOpen();
    void OnGroupOpened( Gfe::Status status );
    void OpenSummary();
    void OnGroupClosed();

    UtfString m_groupId;
    Gfe::Handle m_handle;
    bool m_isOpen = false;
    int m_retries = 0;
    bool m_isOpening = false; ///< or will be, once a close under way is confirmed
    bool m_isCloseSent = false;
    Optional<bool> m_closing; ///< wanted before the group was open: whether with the summary
    RequestLink m_requests;
};

} // namespace Vorl
