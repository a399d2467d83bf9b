#pragma once

#include <cstdint>
#include <functional>

#include <vorl/memory/SharedPtr.h>

namespace Vorl
{

/// What ties requests to the object that waits for their answers; it is a member of that object. When it goes,
/// the answers still to come reach nobody.
class RequestLink
{
public:
    RequestLink() = default;

    ~RequestLink() { *m_isAlive = false; }

    RequestLink( const RequestLink& ) = delete;
    RequestLink& operator=( const RequestLink& ) = delete;

    bool HasPending() const { return m_isAlive.use_count() > 1; }

private:
    template<class>
    friend class Request;

    SharedPtr<bool> m_isAlive = MakeShared<bool>( true );
};

/// A call that a platform answers later. It keeps what the platform reads until then, in one place:
///
///     auto request = MakeUnique<Request<Name>>( m_requests, [this]( Name&, int status ) { ... } );
///     request->parameters = name;
///     LookUpAsync( request->parameters.c_str(), &Request<Name>::Complete, request.get() );
///     request.release();                                   // the call has started
template<class Parameters>
class Request
{
public:
    using Handler = std::function<void( Parameters& parameters, std::int32_t status )>;

    Request( const RequestLink& link, Handler handler )
        : m_isOwnerAlive( link.m_isAlive )
        , m_handler( std::move( handler ) )
    {
    }

    /// Calls the handler, if there is one and its owner lives, and ends the request.
    static void Complete( std::int32_t status, void* context )
    {
        const UniquePtr<Request> request( static_cast<Request*>( context ) );
        if ( *request->m_isOwnerAlive && request->m_handler )
            request->m_handler( request->parameters, status );
    }

    Parameters parameters{};

private:
    SharedPtr<bool> m_isOwnerAlive;
    Handler m_handler;
};

} // namespace Vorl
