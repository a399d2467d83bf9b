#include <vorl/platform/PlatformResult.h>

#include <vorl/base/StringFormat.h>
#include <vorl/report/Report.h>

namespace Vorl
{

void CheckPlatformResult( std::int32_t result, const char* call, std::source_location location )
{
    if ( result < 0 )
        Assert(
            StringFormat( "ERROR: %s failed with result=0x%x", call, unsigned( result ) ).c_str(), location );
}

} // namespace Vorl
