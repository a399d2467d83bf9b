#pragma once

#include <vorl/base/UtfString.h>
#include <vorl/serialization/Recorder.h>

namespace Vorl
{

/// Collects the names of base blueprints that there are none of, from the templates that are read while it lives.
class MissingBases : public Recorder<UtfString>
{
public:
    static void Note( const UtfString& name )
    {
        if ( Vector<UtfString>* const names = FindEntries() )
            names->push_back( name );
    }
};

} // namespace Vorl
