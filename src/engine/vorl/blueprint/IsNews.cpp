#include <vorl/blueprint/IsNews.h>

#include <mutex>

#include <vorl/base/Map.h>
#include <vorl/base/StringHash.h>
#include <vorl/report/ReadingScope.h>
#include <vorl/report/Report.h>

namespace Vorl
{

bool IsNews( UtfStringView text )
{
    static std::mutex s_mutex;
    static FlatSet<StringHash> s_told;
    const std::lock_guard lock( s_mutex );
    return s_told.insert( StringHash( text ) ).second;
}

void TellOfBlueprint( const char* fault )
{
    const ReadingScope* const blueprint = ReadingScope::GetInnermost();
    if ( IsNews( Message( blueprint ? blueprint->GetText() : "", ": ", fault ).View() ) )
        LogWithLocation( fault );
}

} // namespace Vorl
