#pragma once

#include <functional>

#include <vorl/base/ArrayView.h>
#include <vorl/base/UtfString.h>
#include <vorl/base/Vector.h>
#include <vorl/report/ReadingScope.h>

namespace Vorl
{

class PTree;
template<class T>
class TypeBuilder;

/// The value of a key of a node, or null. What has children of its own is an item or a block, and no key.
const UtfString* FindGuiKey( const PTree& node, UtfStringView key );

/// A block of a node, such as "scripts", or null. An item of that name is none.
const PTree* FindGuiBlock( const PTree& node, UtfStringView name );

/// One key of a GUI file and the member that holds it. A kind of definitions is a table of these, from which
/// loading, saving, copying and its description follow; GuiKeyForms.h makes the rows:
///
///     static constexpr GuiKey<GuiMovieDef> cKeys[] = {
///         Key<&GuiMovieDef::start_paused, GuiForm::TrueIfOne>( "paused", "0" ).Field( "start_paused" ) };
template<class Def>
struct GuiKey
{
    const char* key;
    const char* fileDefault; ///< what a file without the key means; with null the member stays as it is
    const char* field;       ///< the name in the description; null for none
    void ( *read )( Def&, UtfStringView );
    UtfString ( *write )( const Def& );
    void ( *copy )( Def&, const Def& );
    void ( *describe )( TypeBuilder<Def>&, const char* );
    UtfString ( *takes )(); ///< in words, what may stand there
    const char* fallbackKey = nullptr;
    bool isAlwaysWritten = true;
    const char* meaning = nullptr; ///< a sentence for people, where the name does not say it

    /// It is written only where it differs from its default in files.
    constexpr GuiKey IfChanged() const { return With( &GuiKey::isAlwaysWritten, false ); }

    /// The description has it under another name, or not at all.
    constexpr GuiKey Field( const char* name ) const { return With( &GuiKey::field, name ); }

    /// Where it is missing, this other key counts.
    constexpr GuiKey Or( const char* other ) const { return With( &GuiKey::fallbackKey, other ); }

    constexpr GuiKey Means( const char* sentence ) const { return With( &GuiKey::meaning, sentence ); }

private:
    template<class Value>
    constexpr GuiKey With( Value GuiKey::*member, Value value ) const
    {
        GuiKey changed = *this;
        changed.*member = value;
        return changed;
    }
};

/// A ReadingScope that goes on from the one around it, so that reports name the way to what is being read:
/// "gui/menu.gui: row3: volume: width: ..."
struct GuiReadingScope : ReadingScope
{
    explicit GuiReadingScope( UtfStringView part )
        : ReadingScope( GetInnermost() ? GetInnermost()->GetText() : "", GetInnermost() ? ": " : "", part )
    {
    }
};

/// Logs each child of a node whose name is not known there.
void ReportUnknownGuiKeys( const PTree& node, UtfStringView kind,
    const std::function<bool( UtfStringView, const PTree& )>& isKnown );

/// Whether a text is the one word of a choice; one that is not the other word either is logged.
bool IsGuiWord( UtfStringView text, UtfStringView yes, UtfStringView no );

/// Adds a key to a node, unless its text is `omitted`.
void WriteGuiKey( PTree& node, const char* key, UtfStringView text, const char* omitted = nullptr );

/// What people are told of a key.
struct GuiKeyNote
{
    const char* key;
    const char* fileDefault;
    const char* fallbackKey;
    UtfString ( *takes )();
    const char* meaning;
};

/// The keys of a described class of definitions, without those of its base.
Vector<GuiKeyNote>& GetGuiKeyNotes( const char* typeName );

/// The table of a kind, in the order in which it is written.
template<class Def>
class GuiKeys
{
public:
    constexpr GuiKeys() = default;

    template<std::size_t count>
    constexpr GuiKeys( const GuiKey<Def> ( &rows )[count] )
        : m_rows( rows, count )
    {
    }

    void Load( Def& def, const PTree& node ) const
    {
        for ( const GuiKey<Def>& row : m_rows )
        {
            const UtfString* text = FindGuiKey( node, row.key );
            if ( !text && row.fallbackKey )
                text = FindGuiKey( node, row.fallbackKey );
            if ( text )
            {
                const GuiReadingScope scope( row.key );
                row.read( def, *text );
            }
            else if ( row.fileDefault )
                row.read( def, row.fileDefault );
        }
    }

    bool Has( UtfStringView key ) const
    {
        for ( const GuiKey<Def>& row : m_rows )
            if ( key == row.key || ( row.fallbackKey && key == row.fallbackKey ) )
                return true;
        return false;
    }

    /// For a node that has no keys but these.
    void LoadAll( Def& def, const PTree& node, UtfStringView kind ) const
    {
        Load( def, node );
        ReportUnknownGuiKeys( node, kind, [this]( UtfStringView key, const PTree& ) { return Has( key ); } );
    }

    void Save( const Def& def, PTree& node ) const
    {
        for ( const GuiKey<Def>& row : m_rows )
            WriteGuiKey( node, row.key, row.write( def ), row.isAlwaysWritten ? nullptr : row.fileDefault );
    }

    void Copy( Def& def, const Def& source ) const
    {
        for ( const GuiKey<Def>& row : m_rows )
            row.copy( def, source );
    }

    void Describe( TypeBuilder<Def>& type ) const
    {
        Note( type );
        for ( const GuiKey<Def>& row : m_rows )
            if ( row.field )
                row.describe( type, row.field );
    }

    /// For a description in another order than that of the file: these fields, as they are listed.
    void Describe( TypeBuilder<Def>& type, std::initializer_list<UtfStringView> fields ) const
    {
        Note( type );
        for ( const UtfStringView field : fields )
            for ( const GuiKey<Def>& row : m_rows )
                if ( row.field && row.field == field )
                    row.describe( type, row.field );
    }

private:
    void Note( auto& type ) const
    {
        Vector<GuiKeyNote>& notes = GetGuiKeyNotes( type.GetType().GetName() );
        notes.clear();
        for ( const GuiKey<Def>& row : m_rows )
            notes.push_back( { row.key, row.fileDefault, row.fallbackKey, row.takes, row.meaning } );
    }

    ArrayView<const GuiKey<Def>> m_rows;
};

} // namespace Vorl
