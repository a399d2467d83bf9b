#include <vorl/io/CopyStream.h>

#include <algorithm>

#include <vorl/report/Report.h>

namespace Vorl
{

std::int64_t CopyStream( IOStream& target, IOStream& source, std::int64_t count )
{
    char buffer[256];
    std::int64_t total = 0;
    while ( total < count )
    {
        const std::int64_t read =
            source.Read( buffer, std::min<std::int64_t>( count - total, sizeof( buffer ) ) );
        if ( read <= 0 )
            break;
        total += read;
        if ( target.Write( buffer, read ) != read )
        {
            if ( IsLoggingEnabled() )
                LogWithLocation( "Error : CopyStream - read != wrote" );
            break;
        }
    }
    return total;
}

} // namespace Vorl
