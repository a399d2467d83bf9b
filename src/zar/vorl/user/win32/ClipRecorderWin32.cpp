#include <vorl/user/win32/ClipRecorderWin32.h>

#include <span>

#include <vorl/report/Report.h>
#include <vorl/user/win32/HighlightRequest.h>

namespace Vorl
{

using namespace Gfe;

namespace
{

constexpr Scope cScopes[] = { Scope::Highlights, Scope::Video, Scope::Screenshot };
constexpr std::uint32_t cSignificance = 512;

struct PermissionCall
{
    Vector<Scope> scopes;
    PermissionParams params;
};

} // namespace

struct ClipRecorderWin32::ConfigureCall
{
    Vector<Definition> definitions;
    Vector<LocalizedText> names;
    Vector<Highlight> highlights;
    ConfigureParams params;
};

ClipRecorderWin32::~ClipRecorderWin32()
{
    // The release fails what is pending: nobody may be left to send it again.
    m_sessions.clear();
    m_requests.reset();
    if ( m_handle )
        NVGSDK_Release( m_handle );
}

void ClipRecorderWin32::RegisterHighlights( const Vector<ClipHighlightDefinition>& definitions )
{
    const Vector<Scope> scopesToAskFor = m_handle ? Vector<Scope>() : Create();
    if ( !m_handle )
        return;
    for ( const ClipHighlightDefinition& definition : definitions )
        AddHighlightDefinition( definition.kind, definition.name );
    const auto fill = [&]( PermissionCall& call )
    {
        call.scopes = scopesToAskFor;
        call.params = { call.scopes.data(), call.scopes.size() };
    };
    SendHighlightRequest<PermissionCall>( &NVGSDK_RequestPermissionsAsync, m_handle, *m_requests,
        "NVGSDK_RequestPermissionsAsync error", fill, [this]( Status ) { ConfigureHighlights(); } );
}

Vector<Scope> ClipRecorderWin32::Create()
{
    ScopePermission permissions[std::size( cScopes )];
    const CreateParams params{ m_applicationName.c_str(), cScopes, std::size( cScopes ) };
    CreateResponse response{ permissions, std::size( permissions ) };
    Gfe::Handle handle = nullptr;
    const Status status = NVGSDK_Create( &handle, &params, &response );
    LogInfo( Message( "NVGSDK_Create status : ", status ) );
    if ( status < 0 )
        return {};
    m_handle = handle;
    Vector<Scope> scopes;
    for ( const ScopePermission& entry : std::span( permissions, response.permissionCount ) )
        if ( entry.permission == Permission::MustAsk )
            scopes.push_back( entry.scope );
    return scopes;
}

void ClipRecorderWin32::AddHighlightDefinition( ClipHighlightKind kind, const UtfString& name )
{
    // Each kind has a bit of its own among the tags.
    std::uint32_t tags = 0;
    if ( kind >= ClipHighlightKind::Milestone && kind <= ClipHighlightKind::Incident )
        tags = 1u << ( int( kind ) - int( ClipHighlightKind::Milestone ) );
    else
        VORL_ASSERT( false );
    m_definitions.push_back( { name, tags } );
}

void ClipRecorderWin32::ConfigureHighlights()
{
    const auto fill = [&]( ConfigureCall& call )
    {
        call.definitions = m_definitions;
        call.names.reserve( m_definitions.size() ); // highlights point into it
        for ( const auto& [id, tags] : call.definitions )
        {
            call.names.push_back( { cHighlightLocale, id.c_str() } );
            call.highlights.push_back( { id.c_str(), true, tags, cSignificance, &call.names.back(), 1 } );
        }
        call.params = { call.highlights.data(), call.highlights.size(), cHighlightLocale };
    };
    SendHighlightRequest<ConfigureCall>( &NVGSDK_Highlights_ConfigureAsync, m_handle, *m_requests,
        "NVGSDK_Highlights_ConfigureAsync status ", fill,
        [this]( Status status ) { OnHighlightsConfigured( status ); } );
}

void ClipRecorderWin32::OnHighlightsConfigured( Status status )
{
    if ( status >= 0 )
        m_retries = 0;
    else if ( m_retries < cHighlightRetries )
    {
        ++m_retries;
        ConfigureHighlights();
    }
}

ClipRecorderSession* ClipRecorderWin32::OpenSession( const UtfString& name )
{
    if ( !m_handle )
        return nullptr;
    Session& entry = m_sessions[name];
    if ( !entry.session )
        entry.session = MakeUnique<ClipRecorderSessionWin32>( name, m_handle );
    entry.isClosing = false;
    return entry.session.get();
}

void ClipRecorderWin32::CloseSession( const UtfString& name )
{
    if ( const auto found = m_sessions.find( name ); found != m_sessions.end() )
        found->second.isClosing = true;
}

void ClipRecorderWin32::Update( float )
{
    for ( auto entry = m_sessions.begin(); entry != m_sessions.end(); )
        entry = entry->second.isClosing && entry->second.session->IsAtRest() ? m_sessions.erase( entry )
                                                                             : std::next( entry );
}

} // namespace Vorl
