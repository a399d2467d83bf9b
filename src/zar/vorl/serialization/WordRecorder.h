#pragma once

#include <vorl/base/UtfString.h>
#include <vorl/serialization/Recorder.h>

namespace Vorl
{

struct ValueNames;

/// What may stand under a key.
struct FieldWords
{
    UtfString key;
    Vector<UtfString> words;
};

/// Collects the words of fields that store a number by its name (see ByName). So a reader of an empty text learns what
/// could stand there.
class WordRecorder : public Recorder<FieldWords>
{
public:
    /// For those who look a word up.
    static void Note( const ValueNames& names, UtfStringView key );
};

} // namespace Vorl
