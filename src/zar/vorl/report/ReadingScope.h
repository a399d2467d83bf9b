#pragma once

#include <vorl/report/Message.h>

namespace Vorl
{

/// Says what the current thread is reading for as long as the object lives, so that whatever reports a fault in
/// it need not know where the data comes from:
///
///     const ReadingScope scope( "scripts/door.blueprint" );
///     LogWithLocation( "`tim` means nothing" ); // written as "scripts/door.blueprint: `tim` means nothing"
///
/// Every line and report of the thread begins with the text of the innermost scope; listeners get theirs
/// without it. A thread that hands work to others has to open a scope there, too.
class ReadingScope
{
public:
    /// The texts and numbers are joined.
    template<class... Parts>
    explicit ReadingScope( const Parts&... parts )
        : m_text( parts... )
        , m_outer( t_innermost )
    {
        t_innermost = this;
    }

    ~ReadingScope() { t_innermost = m_outer; }

    ReadingScope( const ReadingScope& ) = delete;
    ReadingScope& operator=( const ReadingScope& ) = delete;

    const char* GetText() const { return m_text; }

    /// The innermost scope of the calling thread, or null when it reads nothing that people write.
    static const ReadingScope* GetInnermost() { return t_innermost; }

private:
    const Message m_text;
    const ReadingScope* const m_outer;

    static inline constinit thread_local const ReadingScope* t_innermost = nullptr;
};

} // namespace Vorl
