#include <vorl/serialization/WordRecorder.h>

#include <vorl/serialization/TextForms.h>

namespace Vorl
{

void WordRecorder::Note( const ValueNames& names, UtfStringView key )
{
    Vector<FieldWords>* const entries = FindEntries();
    if ( !entries )
        return;
    FieldWords& entry = entries->emplace_back();
    entry.key = key;
    for ( const ValueNames::Row& row : names.rows )
        entry.words.emplace_back( row.name );
    if ( *names.otherName && names.otherValue )
        entry.words.emplace_back( names.otherName );
}

} // namespace Vorl
