#pragma once

#include <platform/gfe/Gfe.h>

#include <vorl/base/OutsideText.h>
#include <vorl/user/Request.h>

namespace Vorl
{

/// The one language in which highlights are named.
inline constexpr char cHighlightLocale[] = "en-US";

/// How often a request that failed is sent again.
inline constexpr int cHighlightRetries = 3;

/// Sends a request to the highlights. `fill` sets up a Parameters in its place, whose member `params` the call
/// takes. The status is logged behind `line`, and then given to `onAnswer`.
template<class Parameters, class Params, class Fill, class OnAnswer>
void SendHighlightRequest( void ( *call )( Gfe::Handle, const Params*, Gfe::Completion, void* ),
    Gfe::Handle handle, const RequestLink& link, const char* line, Fill fill, OnAnswer onAnswer,
    std::source_location location = std::source_location::current() )
{
    auto request = MakeUnique<Request<Parameters>>( link,
        [=]( Parameters&, Gfe::Status status )
        {
            LogInfo( Message( line, status ), location );
            onAnswer( status );
        } );
    fill( request->parameters );
    const Params& params = request->parameters.params;
    call( handle, &params, &Request<Parameters>::Complete, request.release() );
}

} // namespace Vorl
