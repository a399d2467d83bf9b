#include <vorl/serialization/WordRecorder.h>

#include <vorl/serialization/TextForms.h>

namespace Vorl
{

static thread_local WordRecorder* t_recorder = nullptr;

WordRecorder::WordRecorder()
    : m_outer( std::exchange( t_recorder, this ) )
{
}

WordRecorder::~WordRecorder()
{
    t_recorder = m_outer;
}

void WordRecorder::Note( const ValueNames& names, UtfStringView key )
{
    if ( !t_recorder )
        return;
    Entry& entry = t_recorder->m_entries.emplace_back();
    entry.key = key;
    for ( const ValueNames::Row& row : names.rows )
        entry.words.emplace_back( row.name );
    if ( *names.otherName && names.otherValue )
        entry.words.emplace_back( names.otherName );
}

} // namespace Vorl
