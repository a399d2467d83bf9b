#pragma once

#include <atomic>
#include <mutex>

#include <vorl/base/Map.h>
#include <vorl/base/UtfString.h>
#include <vorl/base/Vector.h>
#include <vorl/config/ConfigVariable.h>
#include <vorl/memory/SharedPtr.h>

namespace Vorl
{

/// The language in use, as the files name it; empty for their first.
extern ConfigVariable<UtfString> g_languages;

/// While it is off, nothing is translated.
extern ConfigVariable<bool> g_localizationPlugin;

/// The translations of all files named "localizations.csv", in one table that follows them as they change:
///
///     key,english,german
///     menu_play,Play,Spielen
///
/// Where files have the same key and language, the one whose path comes last counts. Any thread may use it.
class Dictionary
{
public:
    Dictionary();

    static Dictionary* Instance();

    /// Whether there are texts in the language in use.
    bool HasLanguage() const;

    /// False, and no change, without a text for the key in that language. No language means the one in use.
    bool FindTranslation( UtfStringView key, UtfString& text, StringHash language = {} ) const;

    /// Takes what a file holds now. False, and no change, when a quote in it is not closed or it names no language.
    bool SetFile( UtfStringView path, UtfStringView content );

    /// Another number whenever a key may have another translation; it is never 0.
    std::uint64_t GetEdition() const;

private:
    struct File;
    using Files = Vector<SharedPtr<const File>>;

    mutable std::mutex m_mutex;     ///< guards the pointer; what it leads to never changes
    SharedPtr<const Files> m_files; ///< by their paths
    mutable std::atomic<std::uint32_t> m_unknownLanguage = 0; ///< the last that was reported
    std::atomic<std::uint64_t> m_changeCount = 1;
};

} // namespace Vorl
