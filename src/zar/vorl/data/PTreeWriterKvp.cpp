#include <vorl/data/PTreeWriterKvp.h>

#include <vorl/base/Windows1252.h>
#include <vorl/data/PTree.h>
#include <vorl/io/IOStream.h>
#include <vorl/report/Message.h>
#include <vorl/report/Report.h>

namespace Vorl
{

namespace
{

/// How much text is gathered for one call of the stream.
constexpr std::size_t cPieceSize = 64 * 1024;

bool ContainsAny( UtfStringView text, UtfStringView characters )
{
    return text.find_first_of( characters ) != text.npos;
}

/// Whether a value reads back when it stands without quotes.
bool IsPlainValue( UtfStringView value )
{
    return !ContainsAny( value, "\r\n" ) && !ContainsAny( value.substr( 0, 1 ), " \t\"{}" ) &&
           !ContainsAny( value.substr( value.size() - 1 ), " \t" ) && value.find( "//" ) == value.npos;
}

/// Whether a key reads back when it stands without quotes.
bool IsPlainKey( UtfStringView key, bool hasValue )
{
    return !key.empty() && !ContainsAny( key, " \t\r\n" ) && !ContainsAny( key.substr( 0, 1 ), "\"{}" ) &&
           key.find( "//" ) == key.npos && !( hasValue && ( key == "#ifdef" || key == "#ifndef" ) );
}

class KvpWriter
{
public:
    KvpWriter( IOStream& stream, bool pretty )
        : m_stream( stream )
        , m_pretty( pretty )
    {
    }

    void WriteNode( const PTree& node, std::size_t depth )
    {
        for ( const auto& [key, child] : node )
        {
            WriteKeyValue( key, child.GetValue(), depth );
            if ( child.HasChildren() )
            {
                WriteLine( "{\n", depth );
                WriteNode( child, depth + 1 );
                WriteLine( "}\n\n", depth );
            }
            if ( m_text.size() > cPieceSize )
                Flush();
        }
    }

    /// Hands the gathered text to the stream. False when it did not take all of it, now or before.
    bool Flush()
    {
        const auto size = std::int64_t( m_text.size() );
        m_isComplete = m_isComplete && m_stream.Write( m_text.data(), size ) == size;
        m_text.clear();
        return m_isComplete;
    }

private:
    void WriteLine( UtfStringView text, std::size_t depth )
    {
        if ( m_pretty )
            m_text.append( depth, '\t' );
        m_text += text;
    }

    void WriteKeyValue( UtfStringView key, UtfStringView value, std::size_t depth )
    {
        const std::size_t begin = m_text.size();
        const bool isPlain = IsPlainKey( key, !value.empty() );
        WriteLine( isPlain ? "" : "\"", depth );
        if ( isPlain || !ContainsAny( key, "\"\r\n" ) )
            m_text += key;
        else
        {
            Assert( Message( "ERROR: key-value text cannot hold the key '", key, "'" ) );
            for ( const char c : key )
                m_text += ContainsAny( "\"\r\n", { &c, 1 } ) ? '_' : c;
        }
        if ( !isPlain )
            m_text += '"';
        if ( !value.empty() )
        {
            m_text += ' ';
            WriteValue( key, value );
        }
        m_text += '\n';
        ReplaceCutLetters( begin, key );
    }

    /// A reader would take the parts of a letter for Windows-1252.
    void ReplaceCutLetters( std::size_t begin, UtfStringView key )
    {
        const auto findNext = [&] { return FindNonUtf8( m_text.View().substr( begin ) ); };
        std::size_t offset = findNext();
        if ( offset == UtfStringView::npos )
            return;
        Assert( Message( "ERROR: key-value text cannot hold the parts of letters in '", key, "'" ) );
        for ( ; offset != UtfStringView::npos; offset = findNext() )
            m_text.data()[begin += offset] = '?';
    }

    void WriteValue( UtfStringView key, UtfStringView value )
    {
        const bool isQuotable = !ContainsAny( value, "\"\r\n" );
        const bool wantsQuotes = m_pretty || ContainsAny( value, " \t" );
        if ( !( isQuotable && wantsQuotes ) && IsPlainValue( value ) )
        {
            m_text += value;
            return;
        }
        m_text += '"';
        if ( isQuotable )
            m_text += value;
        else
        {
            Assert( Message( "ERROR: key-value text cannot hold the quotes and line breaks in the value of '",
                key, "'" ) );
            for ( const char c : value )
                m_text += c == '"' ? '\'' : c == '\r' || c == '\n' ? ' ' : c;
        }
        m_text += '"';
    }

    IOStream& m_stream;
    UtfString m_text;
    bool m_pretty;
    bool m_isComplete = true;
};

} // namespace

bool PTreeWriterKvp::Write( IOStream& stream ) const
{
    KvpWriter writer( stream, m_pretty );
    writer.WriteNode( m_tree, 0 );
    return writer.Flush();
}

} // namespace Vorl
