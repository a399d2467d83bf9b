#pragma once

#include <vorl/report/Message.h>
#include <vorl/report/Report.h>

namespace Vorl
{

/// Writes a line of its parts where informational lines are wanted: `SoundLog( "Audio precache: ", name );`
template<class... Parts>
struct SoundLog
{
    explicit SoundLog( const Parts&... parts, std::source_location place = std::source_location::current() )
    {
        if ( IsLoggingEnabled() )
            LogWithLocation( Message( parts... ), place );
    }
};

template<class... Parts>
SoundLog( const Parts&... ) -> SoundLog<Parts...>;

} // namespace Vorl
