#pragma once

#include <vorl/base/IdString.h>
#include <vorl/base/Map.h>
#include <vorl/memory/SharedPtr.h>

namespace Vorl
{

class Font;

/// Finds the fonts that text styles name, each once.
class FontCache
{
public:
    /// The font of the file with that name, less a "df" at its end. Where there is none, or that is broken, the
    /// system's nearest; null when that has none either.
    SharedPtr<Font> Get( IdString name );

    /// From now on files are looked for again: they may have come or changed.
    void ForgetFiles() { m_found.clear(); }

private:
    FlatMap<IdString, SharedPtr<Font>> m_found;
    FlatMap<IdString, SharedPtr<Font>> m_systemFonts;
};

} // namespace Vorl
