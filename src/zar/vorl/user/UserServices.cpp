#include <vorl/user/UserServices.h>

#include <algorithm>

#include <vorl/report/Report.h>

namespace Vorl
{

static constinit UserServices* gs_userServices = nullptr;

UserServices::UserServices()
{
    if ( gs_userServices )
        VORL_ABORT( "it == m_singletons.end()" );
    gs_userServices = this;
}

UserServices::~UserServices()
{
    while ( !m_services.empty() )
    {
        const UniquePtr<UserService> last = std::move( m_services.back().service );
        m_services.pop_back();
    }
    gs_userServices = nullptr;
}

UserService* UserServices::Add( std::type_index interface, UniquePtr<UserService> service )
{
    VORL_ASSERT( !m_initialized );
    if ( std::ranges::find( m_services, interface, &Entry::interface ) != m_services.end() )
        VORL_ABORT( "it == m_services.end()" );
    return m_services.emplace_back( Entry{ interface, std::move( service ) } ).service.get();
}

UserService& UserServices::Get( std::type_index interface ) const
{
    const auto found = std::ranges::find( m_services, interface, &Entry::interface );
    if ( found == m_services.end() )
        VORL_ABORT( "it != m_services.end()" );
    return *found->service;
}

template<class... Arguments>
void UserServices::CallAll( void ( UserService::*operation )( Arguments... ), Arguments... arguments )
{
    // By index: a service may add another.
    for ( std::size_t i = 0, count = m_services.size(); i < count; ++i )
        ( *m_services[i].service.*operation )( arguments... );
}

void UserServices::Initialize()
{
    m_initialized = true;
    CallAll( &UserService::Initialize );
}

void UserServices::Update( float seconds )
{
    CallAll( &UserService::Update, seconds );
}

void UserServices::Suspend()
{
    CallAll( &UserService::Suspend );
}

void UserServices::Resume()
{
    CallAll( &UserService::Resume );
}

UserServices& GetUserServices()
{
    if ( !gs_userServices )
        VORL_ABORT( "ERROR: CreateUserServices was not called!" );
    return *gs_userServices;
}

} // namespace Vorl
