#pragma once

#include <vorl/base/UtfString.h>
#include <vorl/base/Vector.h>

namespace Vorl
{

struct ValueNames;

/// While it lives, it collects the words that fields take by which its thread reads from archives, where numbers are
/// stored by name (see ByName). So a reader of an empty text learns what could stand there.
class WordRecorder
{
public:
    struct Entry
    {
        UtfString key;
        Vector<UtfString> words;
    };

    WordRecorder();
    ~WordRecorder();

    WordRecorder( const WordRecorder& ) = delete;
    WordRecorder& operator=( const WordRecorder& ) = delete;

    const Vector<Entry>& GetEntries() const { return m_entries; }

    /// For those who look a word up.
    static void Note( const ValueNames& names, UtfStringView key );

private:
    WordRecorder* const m_outer;
    Vector<Entry> m_entries;
};

} // namespace Vorl
