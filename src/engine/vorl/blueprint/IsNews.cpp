#include <vorl/blueprint/IsNews.h>

#include <mutex>

#include <vorl/base/Map.h>
#include <vorl/base/StringHash.h>

namespace Vorl
{

bool IsNews( UtfStringView text )
{
    static std::mutex s_mutex;
    static FlatSet<StringHash> s_told;
    const std::lock_guard lock( s_mutex );
    return s_told.insert( StringHash( text ) ).second;
}

} // namespace Vorl
