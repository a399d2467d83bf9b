#include <vorl/data/PTreeReaderKvp.h>

#include <vorl/base/SmallVector.h>
#include <vorl/base/Windows1252.h>
#include <vorl/data/PTree.h>
#include <vorl/io/MemoryStream.h>
#include <vorl/report/Message.h>
#include <vorl/report/Report.h>

namespace Vorl
{

namespace
{

/// The one name that "#ifdef" knows.
constexpr UtfStringView cDefinedName = "win";

/// What some editors put in front of UTF-8.
constexpr UtfStringView cByteOrderMark = "\xEF\xBB\xBF";

/// Trees are copied and destroyed by recursion, so that no file may nest without end.
constexpr std::size_t cMaxDepth = 1000;

bool IsBlank( char c )
{
    return c == ' ' || c == '\t';
}

bool IsLineBreak( char c )
{
    return c == '\n' || c == '\r';
}

class KvpParser
{
public:
    KvpParser( UtfStringView text, bool readAllBlocks )
        : m_begin( text.data() )
        , m_cursor( m_begin )
        , m_end( m_begin + text.size() )
        , m_readAllBlocks( readAllBlocks )
        , m_isUtf8( FindNonUtf8( text ) == text.npos )
    {
        if ( text.starts_with( cByteOrderMark ) )
            m_cursor += cByteOrderMark.size();
    }

    /// False when the braces do not match.
    bool Parse( PTree& root );

    /// How much of the text has been read.
    std::size_t GetPosition() const { return m_cursor - m_begin; }

private:
    enum class State
    {
        ExpectKey,   ///< at the start and behind a brace
        ExpectValue, ///< behind a key, on its line
        AfterEntry
    };

    struct Block
    {
        PTree* node;
        const char* brace;
    };

    bool IsAtComment() const { return *m_cursor == '/' && m_cursor + 1 != m_end && m_cursor[1] == '/'; }

    /// Whether only blanks stand before the cursor on its line.
    bool IsFirstOfLine() const
    {
        const char* before = m_cursor;
        while ( before != m_begin && IsBlank( before[-1] ) )
            --before;
        return before == m_begin || IsLineBreak( before[-1] );
    }

    bool IsFollowedBy( UtfStringView text ) const
    {
        return UtfStringView( m_cursor + 1, m_end - m_cursor - 1 ).starts_with( text );
    }

    void SkipToLineBreak()
    {
        while ( m_cursor != m_end && !IsLineBreak( *m_cursor ) )
            ++m_cursor;
    }

    void SkipLine()
    {
        SkipToLineBreak();
        if ( m_cursor != m_end )
            ++m_cursor;
    }

    bool TakeDirective();
    void SkipRejectedLines();

    UtfStringView ReadQuoted( const char* errorText );
    UtfStringView ReadKey();
    UtfStringView ReadValue();

    /// What has just been read, as UTF-8. It is valid until the next call.
    UtfStringView Decode( UtfStringView text );

    /// That it closes nothing.
    void TellOfBrace( const char* place );

    int GetLine( const char* place );

    const char* const m_begin;
    const char* m_cursor;
    const char* const m_end;
    const bool m_readAllBlocks;
    const bool m_isUtf8;
    const char* m_swallowedBrace = nullptr; ///< the first "}" that became the end of a value
    UtfString m_decoded;
    bool m_isInSection = false;
    bool m_isDecodingReported = false;
    State m_state = State::ExpectKey;

    const char* m_countedPlace = m_begin;
    int m_countedLine = 1;
};

/// Reads a directive at the "#" under the cursor, with the lines that it hides. False for an ordinary "#".
bool KvpParser::TakeDirective()
{
    if ( m_isInSection )
    {
        if ( IsFollowedBy( "else" ) )
        {
            SkipLine();
            SkipRejectedLines();
            return true;
        }
        if ( IsFollowedBy( "endif" ) )
        {
            m_cursor += UtfStringView( "#endif" ).size();
            m_isInSection = false;
            return true;
        }
        return false;
    }

    const bool isIfdef = IsFollowedBy( "ifdef " );
    if ( !isIfdef && !IsFollowedBy( "ifndef " ) )
        return false;
    m_cursor += UtfStringView( isIfdef ? "#ifdef " : "#ifndef " ).size();
    while ( m_cursor != m_end && IsBlank( *m_cursor ) )
        ++m_cursor;
    const char* name = m_cursor;
    while ( m_cursor != m_end && !IsBlank( *m_cursor ) && !IsLineBreak( *m_cursor ) )
        ++m_cursor;
    const bool isDefined = UtfStringView( name, m_cursor - name ) == cDefinedName;
    SkipLine();
    m_isInSection = true;
    if ( isDefined != isIfdef )
        SkipRejectedLines();
    return true;
}

/// Reads up to the "#else" or "#endif" that ends what is hidden.
void KvpParser::SkipRejectedLines()
{
    while ( m_cursor != m_end )
    {
        if ( IsAtComment() )
            SkipToLineBreak();
        else if ( *m_cursor == '#' && IsFollowedBy( "else" ) )
            return SkipLine();
        else if ( *m_cursor == '#' && IsFollowedBy( "endif" ) )
        {
            TakeDirective();
            return;
        }
        else
            ++m_cursor;
    }
}

/// Reads what stands in quotes. The end of a line closes them, which is reported.
UtfStringView KvpParser::ReadQuoted( const char* errorText )
{
    const char* begin = ++m_cursor;
    while ( m_cursor != m_end && *m_cursor != '"' && !IsLineBreak( *m_cursor ) )
        ++m_cursor;
    const UtfStringView text( begin, m_cursor - begin );
    if ( m_cursor != m_end && *m_cursor == '"' )
        ++m_cursor;
    else
        Assert( Message( errorText, GetLine( m_cursor ), ")" ) );
    return text;
}

/// Reads the key under the cursor. Quotes hold it together at the start of a line and behind a brace.
UtfStringView KvpParser::ReadKey()
{
    if ( *m_cursor == '"' && ( m_state == State::ExpectKey || IsFirstOfLine() ) )
        return ReadQuoted( "Error: line break inside quote. Missing closing qoute-mark? (line: " );
    const char* begin = m_cursor;
    while ( m_cursor != m_end && !IsBlank( *m_cursor ) && !IsLineBreak( *m_cursor ) && !IsAtComment() )
        ++m_cursor;
    const UtfStringView key( begin, m_cursor - begin );
    if ( m_cursor != m_end && *m_cursor == '/' )
        SkipToLineBreak();
    return key;
}

/// Reads the value under the cursor.
UtfStringView KvpParser::ReadValue()
{
    if ( *m_cursor == '"' )
        return ReadQuoted( "Error: line break inside quote. Missing closing quote-mark? (line: " );
    const char* begin = m_cursor;
    while ( m_cursor != m_end && !IsLineBreak( *m_cursor ) && !IsAtComment() )
        ++m_cursor;
    const char* end = m_cursor;
    while ( IsBlank( end[-1] ) )
        --end;
    if ( end[-1] == '}' && !m_swallowedBrace )
        m_swallowedBrace = end - 1;
    SkipToLineBreak();
    return UtfStringView( begin, end - begin );
}

UtfStringView KvpParser::Decode( UtfStringView text )
{
    if ( m_isUtf8 || FindNonUtf8( text ) == text.npos )
        return text;
    if ( !std::exchange( m_isDecodingReported, true ) )
        ReportWindows1252( GetLine( m_cursor ) );
    return m_decoded = DecodeWindows1252( text );
}

bool KvpParser::Parse( PTree& root )
{
    SmallVector<Block, 8> blocks;
    PTree* parent = &root;
    PTree* entry = nullptr;
    while ( m_cursor != m_end )
    {
        const char c = *m_cursor;
        if ( IsBlank( c ) )
            ++m_cursor;
        else if ( IsLineBreak( c ) )
        {
            ++m_cursor;
            if ( m_state == State::ExpectValue )
                m_state = State::AfterEntry;
        }
        else if ( IsAtComment() )
            SkipToLineBreak();
        else if ( c == '#' && m_state != State::ExpectValue && TakeDirective() )
            continue;
        else if ( c == '{' )
        {
            if ( m_state == State::ExpectKey )
            {
                Assert( Message( "Syntax error: unexpected '{' character in line ", GetLine( m_cursor ) ) );
                return false;
            }
            if ( blocks.size() == cMaxDepth )
            {
                Assert( Message( "Syntax error: too many nested blocks in line ", GetLine( m_cursor ) ) );
                return false;
            }
            blocks.push_back( { parent, m_cursor++ } );
            parent = entry;
            m_state = State::ExpectKey;
        }
        else if ( c == '}' && m_state == State::ExpectValue )
        {
            TellOfBrace( m_cursor );
            ++m_cursor;
        }
        else if ( c == '}' )
        {
            ++m_cursor;
            m_state = State::ExpectKey;
            if ( blocks.empty() )
            {
                TellOfBrace( m_cursor - 1 );
                Assert( "Error: PTree root was removed from stack" );
                continue;
            }
            parent = blocks.back().node;
            blocks.pop_back();
            if ( blocks.empty() && !m_readAllBlocks )
                return true;
        }
        else if ( m_state == State::ExpectValue )
        {
            entry->SetValue( Decode( ReadValue() ) );
            m_state = State::AfterEntry;
        }
        else
        {
            entry = &parent->AddChild( Decode( ReadKey() ) );
            m_state = State::ExpectValue;
        }
    }
    if ( blocks.empty() )
        return true;
    const Message missing(
        "Syntax error: missing '}' for the block opened in line ", GetLine( blocks.back().brace ) );
    if ( m_swallowedBrace )
        Assert( Message( missing, "; the one in line ", GetLine( m_swallowedBrace ),
            " belongs to a value: put it on a line of its own, or the value into quotes" ) );
    else
        Assert( missing );
    return false;
}

void KvpParser::TellOfBrace( const char* place )
{
    if ( IsLoggingEnabled() )
        LogWithLocation( Message( "Syntax error: unexpected '}' character in line ", GetLine( place ) ) );
}

/// The line of a place in the text. It goes on from the last place asked for, so that a text full of errors
/// costs no more than one walk through it.
int KvpParser::GetLine( const char* place )
{
    if ( place < m_countedPlace )
    {
        m_countedPlace = m_begin;
        m_countedLine = 1;
    }
    for ( ; m_countedPlace != place; ++m_countedPlace )
        if ( *m_countedPlace == '\n' || ( *m_countedPlace == '\r' && m_countedPlace[1] != '\n' ) )
            ++m_countedLine;
    return m_countedLine;
}

} // namespace

bool PTreeReaderKvp::Read( SeekableStream* stream )
{
    const std::int64_t start = stream ? stream->Tell() : -1; // as a closed file answers
    if ( start < 0 )
    {
        Assert( "ERROR: Invalid input stream (usually a file is missing)!" );
        return false;
    }
    const std::int64_t size = stream->GetSize() - start;
    if ( size <= 0 )
        return true;
    UtfStringView text;
    MemoryStream buffer;
    if ( const auto* memory = dynamic_cast<const MemoryStream*>( stream ) )
        text = UtfStringView( memory->GetData() + start, std::size_t( size ) );
    else
    {
        buffer.Resize( size );
        text = UtfStringView( buffer.GetData(), std::size_t( stream->Read( buffer.GetData(), size ) ) );
    }
    std::size_t end;
    const bool isWhole = Read( text, &end );
    stream->Seek( start + std::int64_t( end ), SeekOrigin::Start );
    return isWhole;
}

bool PTreeReaderKvp::Read( UtfStringView text, std::size_t* end )
{
    PTree root;
    KvpParser parser( text, m_readAllBlocks );
    const bool isWhole = parser.Parse( root );
    if ( isWhole )
        m_target.TakeChildren( root );
    if ( end )
        *end = parser.GetPosition();
    return isWhole;
}

} // namespace Vorl
