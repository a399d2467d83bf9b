#include <vorl/resource/ResourceNameRecorder.h>

#include <algorithm>

namespace Vorl
{

void ResourceNameRecorder::Note( TypeHash type, UtfStringView name )
{
    Vector<NamedResource>* const entries = FindEntries();
    if ( !entries || name.empty() )
        return;
    const NamedResource resource{ type, name };
    if ( std::ranges::count( *entries, resource ) == 0 )
        entries->push_back( resource );
}

} // namespace Vorl
