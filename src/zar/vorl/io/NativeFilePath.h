#pragma once

#include <vorl/io/Path.h>

namespace Vorl
{

/// A path as a value of its own: whatever separators it is given, it holds the engine's.
struct NativeFilePath
{
    NativeFilePath() = default;

    explicit NativeFilePath( UtfStringView text )
        : path( ToNativePath( text ) )
    {
    }

    static void Describe( auto& type ) { type.Field( "path", &NativeFilePath::path ); }

    UtfString path;
};

} // namespace Vorl
