#include <platform/gfe/Gfe.h>

#include <algorithm>
#include <span>

#include <platform/gfe/Host.h>

namespace Gfe
{

struct Connection
{
};

namespace
{

constexpr Status cNotInstalled = -1;
constexpr Status cReleased = -2;

void CarryOut( const PermissionParams& params )
{
    for ( const Scope scope : std::span( params.scopes, params.scopeCount ) )
        GetHost().permissions.at( std::size_t( scope ) ) = Permission::Granted;
}

void CarryOut( const ConfigureParams& params )
{
    GetHost().highlights.clear();
    for ( const Highlight& highlight : std::span( params.highlights, params.highlightCount ) )
    {
        Host::HighlightKind kind{ highlight.tags, highlight.significance, {} };
        for ( const LocalizedText& name : std::span( highlight.names, highlight.nameCount ) )
            if ( std::string_view( name.locale ) == params.defaultLocale )
                kind.name = name.text;
        GetHost().highlights[highlight.id] = kind;
    }
}

void CarryOut( const OpenGroupParams& params )
{
    GetHost().openGroups.insert( params.groupId );
}

void CarryOut( const CloseGroupParams& params )
{
    GetHost().openGroups.erase( params.groupId );
    if ( params.destroyHighlights )
        std::erase_if(
            GetHost().clips, [&]( const Host::Clip& clip ) { return clip.group == params.groupId; } );
}

void CarryOut( const SummaryParams& params )
{
    for ( const GroupView& view : std::span( params.views, params.viewCount ) )
        GetHost().summaries.push_back( view.groupId );
}

void CarryOut( const VideoHighlightParams& params )
{
    GetHost().clips.push_back( { params.groupId, params.highlightId, params.startOffset, params.endOffset } );
}

template<class Params>
void Send( const char* name, Handle handle, const Params* params, Completion completion, void* context )
{
    GetHost().pending.push_back( { name, handle, [params] { CarryOut( *params ); }, completion, context } );
}

} // namespace

void Host::Answer( std::size_t index, Status status )
{
    const Request request = pending.at( index );
    pending.erase( pending.begin() + std::ptrdiff_t( index ) );
    if ( status >= 0 )
        request.carryOut();
    request.completion( status, request.context );
}

void Host::AnswerAll( Status status )
{
    while ( !pending.empty() )
        Answer( 0, status );
}

void Host::Reset()
{
    *this = {};
}

Host& GetHost()
{
    static Host s_host;
    return s_host;
}

Status NVGSDK_Create( Handle* handle, const CreateParams* params, CreateResponse* response )
{
    Host& host = GetHost();
    if ( !host.installed )
        return cNotInstalled;
    host.appName = params->appName;
    response->permissionCount = std::min( response->permissionCount, params->scopeCount );
    for ( std::size_t i = 0; i < response->permissionCount; ++i )
        response->permissions[i] = {
            params->scopes[i], host.permissions.at( std::size_t( params->scopes[i] ) ) };
    ++host.openHandles;
    *handle = new Connection;
    return 0;
}

void NVGSDK_Release( Handle handle )
{
    Host& host = GetHost();
    // What a completion sends all the same stays pending for good, where a test sees it.
    for ( auto count = std::ranges::count( host.pending, handle, &Host::Request::handle ); count > 0;
          --count )
    {
        const auto oldest = std::ranges::find( host.pending, handle, &Host::Request::handle );
        host.Answer( std::size_t( oldest - host.pending.begin() ), cReleased );
    }
    --host.openHandles;
    delete handle;
}

void NVGSDK_RequestPermissionsAsync(
    Handle handle, const PermissionParams* params, Completion completion, void* context )
{
    Send( "RequestPermissions", handle, params, completion, context );
}

void NVGSDK_Highlights_ConfigureAsync(
    Handle handle, const ConfigureParams* params, Completion completion, void* context )
{
    Send( "Configure", handle, params, completion, context );
}

void NVGSDK_Highlights_OpenGroupAsync(
    Handle handle, const OpenGroupParams* params, Completion completion, void* context )
{
    Send( "OpenGroup", handle, params, completion, context );
}

void NVGSDK_Highlights_CloseGroupAsync(
    Handle handle, const CloseGroupParams* params, Completion completion, void* context )
{
    Send( "CloseGroup", handle, params, completion, context );
}

void NVGSDK_Highlights_OpenSummaryAsync(
    Handle handle, const SummaryParams* params, Completion completion, void* context )
{
    Send( "OpenSummary", handle, params, completion, context );
}

void NVGSDK_Highlights_SetVideoHighlightAsync(
    Handle handle, const VideoHighlightParams* params, Completion completion, void* context )
{
    Send( "SetVideoHighlight", handle, params, completion, context );
}

} // namespace Gfe
