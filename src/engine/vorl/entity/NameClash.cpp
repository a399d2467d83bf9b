#include <vorl/entity/NameClash.h>

#include <boost/core/demangle.hpp>

#include <vorl/report/Message.h>
#include <vorl/report/Report.h>

namespace Vorl
{

void ReportNameClash( const char* kind, const std::type_info& first, const std::type_info& second )
{
    Assert( Message( "ERROR: the ", kind, " `", boost::core::demangle( first.name() ), "` and `",
        boost::core::demangle( second.name() ), "` have one name. The second is refused: rename it." ) );
}

} // namespace Vorl
