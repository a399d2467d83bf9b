#pragma once

#include <utility>

#include <vorl/base/Vector.h>

namespace Vorl
{

/// While it lives, it collects what those who read archives on its thread note of a kind; the innermost one gets it.
/// Each kind derives its own, with a function `Note` for them:
///
///     WordRecorder words;
///     archive.SerializeValue( light );
///     for ( const FieldWords& field : words.GetEntries() ) ...
template<class Entry>
class Recorder
{
public:
    Recorder( const Recorder& ) = delete;
    Recorder& operator=( const Recorder& ) = delete;

    /// In the order in which they were noted.
    const Vector<Entry>& GetEntries() const { return m_entries; }

protected:
    Recorder()
        : m_outer( std::exchange( t_innermost, this ) )
    {
    }

    ~Recorder() { t_innermost = m_outer; }

    /// Null where nobody collects.
    static Vector<Entry>* FindEntries() { return t_innermost ? &t_innermost->m_entries : nullptr; }

private:
    Recorder* const m_outer;
    Vector<Entry> m_entries;

    static inline constinit thread_local Recorder* t_innermost = nullptr;
};

} // namespace Vorl
