#pragma once

#include <utility>

#include <platform/steam/Ugc.h>

namespace Vorl
{

/// Owns a query of Steam's workshop, and releases it whether or not its answer came.
class WorkshopQuery
{
public:
    WorkshopQuery() = default;

    ~WorkshopQuery() { Reset(); }

    WorkshopQuery( const WorkshopQuery& ) = delete;
    WorkshopQuery& operator=( const WorkshopQuery& ) = delete;

    Steam::QueryHandle Get() const { return m_handle; }

    void Reset( Steam::QueryHandle handle = 0 )
    {
        if ( const Steam::QueryHandle old = std::exchange( m_handle, handle ) )
            Steam::SteamUGC()->ReleaseQueryUGCRequest( old );
    }

private:
    Steam::QueryHandle m_handle = 0;
};

} // namespace Vorl
