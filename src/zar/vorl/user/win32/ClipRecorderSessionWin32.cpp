#include <vorl/user/win32/ClipRecorderSessionWin32.h>

#include <vorl/user/Saturate.h>
#include <vorl/user/win32/HighlightRequest.h>

namespace Vorl
{

using namespace Gfe;

namespace
{

constexpr std::int64_t cMillisecondsPerSecond = 1000;

struct OpenCall
{
    UtfString groupId;
    LocalizedText description;
    OpenGroupParams params;
};

struct CloseCall
{
    UtfString groupId;
    CloseGroupParams params;
};

struct SummaryCall
{
    UtfString groupId;
    GroupView view;
    SummaryParams params;
};

struct HighlightCall
{
    UtfString groupId;
    UtfString highlightId;
    VideoHighlightParams params;
};

} // namespace

void ClipRecorderSessionWin32::OpenGroup()
{
    m_closing = {};
    if ( m_isOpen && !m_isCloseSent )
        return;
    m_isOpening = true;
    if ( !m_isCloseSent )
        SendOpen();
}

void ClipRecorderSessionWin32::SendOpen()
{
    const auto fill = [&]( OpenCall& call )
    {
        call.groupId = m_groupId;
        call.description = { cHighlightLocale, call.groupId.c_str() };
        call.params = { call.groupId.c_str(), &call.description, 1 };
    };
    SendHighlightRequest<OpenCall>( &NVGSDK_Highlights_OpenGroupAsync, m_handle, m_requests,
        "NVGSDK_Highlights_OpenGroupAsync status ", fill,
        [this]( Status status ) { OnGroupOpened( status ); } );
}

void ClipRecorderSessionWin32::OnGroupOpened( Status status )
{
    const Optional<bool> closing = m_closing;
    m_isOpening = false;
    if ( status >= 0 )
    {
        m_isOpen = true;
        m_retries = 0;
        if ( closing )
            CloseGroup( *closing );
    }
    else if ( !closing && m_retries < cHighlightRetries )
    {
        ++m_retries;
        OpenGroup();
    }
}

void ClipRecorderSessionWin32::CloseGroup( bool showSummary )
{
    if ( m_isOpening )
        m_closing = showSummary;
    if ( !m_isOpen || m_isCloseSent )
        return;
    m_isCloseSent = true;
    const auto fill = [&]( CloseCall& call )
    {
        call.groupId = m_groupId;
        call.params = { .groupId = call.groupId.c_str(), .destroyHighlights = false };
    };
    SendHighlightRequest<CloseCall>( &NVGSDK_Highlights_CloseGroupAsync, m_handle, m_requests,
        "NVGSDK_Highlights_CloseGroupAsync status ", fill,
        [this, showSummary]( Status ) { showSummary ? OpenSummary() : OnGroupClosed(); } );
}

void ClipRecorderSessionWin32::OpenSummary()
{
    const auto fill = [&]( SummaryCall& call )
    {
        call.groupId = m_groupId;
        call.view = { .groupId = call.groupId.c_str(), .tagFilter = 0, .significanceFilter = 0 };
        call.params = { &call.view, 1 };
    };
    SendHighlightRequest<SummaryCall>( &NVGSDK_Highlights_OpenSummaryAsync, m_handle, m_requests,
        "NVGSDK_Highlights_OpenSummaryAsync status ", fill, [this]( Status ) { OnGroupClosed(); } );
}

void ClipRecorderSessionWin32::OnGroupClosed()
{
    m_isOpen = m_isCloseSent = false;
    m_retries = 0;
    if ( m_isOpening )
        SendOpen();
}

void ClipRecorderSessionWin32::SetVideoHighlight(
    const UtfString& id, std::int32_t secondsBefore, std::int32_t secondsAfter )
{
    if ( !m_isOpen )
        return;
    const auto fill = [&]( HighlightCall& call )
    {
        call.groupId = m_groupId;
        call.highlightId = id;
        call.params = { call.groupId.c_str(), call.highlightId.c_str(),
            SaturateTo32Bits( -cMillisecondsPerSecond * secondsBefore ),
            SaturateTo32Bits( cMillisecondsPerSecond * secondsAfter ) };
    };
    SendHighlightRequest<HighlightCall>( &NVGSDK_Highlights_SetVideoHighlightAsync, m_handle, m_requests,
        "NVGSDK_Highlights_SetVideoHighlightAsync status ", fill, []( Status ) {} );
}

} // namespace Vorl
