#include <vorl/serialization/TextSerializer.h>

#include <algorithm>
#include <optional>

#include <vorl/base/StringFormat.h>
#include <vorl/report/Message.h>
#include <vorl/report/ReadingScope.h>
#include <vorl/report/Report.h>
#include <vorl/serialization/PodText.h>

namespace Vorl
{

namespace
{

/// Stands where the object behind an empty pointer would.
constexpr const char* cNull = "null";

/// How many children of a node can be read after later ones. Without an end, a file whose values stand in a
/// bad order would be searched for ever.
constexpr std::size_t cMaxPassed = 1000;

constexpr char cHexDigits[] = "0123456789abcdef";

bool GoesOnBehindNumber( UtfStringView text )
{
    constexpr UtfStringView cNumber = "-.0123456789";
    return !text.empty() && cNumber.find( text[0] ) != text.npos &&
           text.find_first_not_of( cNumber ) != text.npos;
}

int HexValue( char digit )
{
    const char* const found = std::find( cHexDigits, cHexDigits + 16, digit );
    return found == cHexDigits + 16 ? -1 : int( found - cHexDigits );
}

} // namespace

TextSerializer::TextSerializer( PTree& tree, Mode mode )
    : SerializationArchive( mode )
{
    Push( &tree, nullptr );
}

TextSerializer::TextSerializer( const PTree& tree )
    : TextSerializer( const_cast<PTree&>( tree ), Mode::Reading )
{
}

TypeHash TextSerializer::GetTypeHash() const
{
    return Vorl::GetTypeHash<TextSerializer>();
}

void TextSerializer::Push( PTree* tree, const Child* child )
{
    Node& node = m_nodes.emplace_back();
    node.tree = tree;
    node.child = child;
    node.firstPassed = m_passed.size();
    if ( tree )
        node.next = tree->begin();
}

TextSerializer::Child* TextSerializer::Advance()
{
    Node& node = m_nodes.back();
    ++node.position;
    return &*node.next++;
}

void TextSerializer::Pass( Child* child )
{
    if ( m_passed.size() - m_nodes.back().firstPassed < cMaxPassed )
        m_passed.push_back( child );
}

TextSerializer::Child* TextSerializer::Take( const char* name )
{
    Node& node = m_nodes.back();
    if ( !node.tree )
        return nullptr;
    const UtfStringView wanted = name;
    if ( node.named && node.named->first == wanted )
        return std::exchange( node.named, nullptr );
    for ( std::size_t i = node.firstPassed; i < m_passed.size(); ++i )
        if ( m_passed[i] && m_passed[i]->first == wanted )
            return std::exchange( m_passed[i], nullptr );
    const auto end = node.tree->end();
    auto found = node.next;
    while ( found != end && found->first != wanted )
        ++found;
    if ( found == end )
        return nullptr;
    while ( node.next != found )
        Pass( Advance() );
    return Advance();
}

const char* TextSerializer::NextChildName()
{
    Node& node = m_nodes.back();
    if ( !IsLoading() || !node.tree )
        return nullptr;
    if ( node.named )
        Pass( std::exchange( node.named, nullptr ) );
    if ( node.next == node.tree->end() )
        return nullptr;
    node.named = Advance();
    return node.named->first.c_str();
}

bool TextSerializer::HasValue( const char* name )
{
    Child* const child = IsLoading() ? Take( name ) : nullptr;
    if ( !child )
        return false;
    Node& node = m_nodes.back();
    if ( node.named )
        Pass( node.named );
    node.named = child;
    return true;
}

const TextSerializer::Child* TextSerializer::Peek() const
{
    const Node& node = m_nodes.back();
    if ( node.named || !node.tree || node.next == node.tree->end() )
        return node.named;
    return &*node.next;
}

UtfStringView TextSerializer::TakeText()
{
    Node& node = m_nodes.back();
    if ( !IsLoading() || !node.child )
        return {};
    node.isTextTaken = true;
    return node.child->second.GetValue();
}

void TextSerializer::SkipValue()
{
    Node& node = m_nodes.back();
    if ( node.named )
        node.named = nullptr;
    else if ( Peek() )
        Advance();
}

std::uint32_t TextSerializer::SerializeElementCount( std::uint32_t count )
{
    Node& node = m_nodes.back();
    if ( !IsLoading() )
        return count;
    if ( !node.tree )
        return 0;
    node.holdsElements = true;
    return std::uint32_t( std::distance( node.next, node.tree->end() ) ) + ( node.named != nullptr );
}

bool TextSerializer::OpenValue( const char* name )
{
    if ( name == cInline )
    {
        Node node = m_nodes.back();
        node.isInline = true;
        m_nodes.push_back( node );
        return node.tree;
    }
    PTree* const parent = m_nodes.back().tree;
    if ( !IsLoading() )
    {
        PTree& tree = parent->AddChild( name );
        Push( &tree, &*std::prev( parent->end() ) );
        return true;
    }
    Child* const child = Take( name );
    Push( child ? &child->second : nullptr, child );
    return child;
}

void TextSerializer::CloseValue()
{
    const Node node = m_nodes.back();
    m_nodes.pop_back();
    if ( node.isInline )
    {
        m_nodes.back().next = node.next;
        m_nodes.back().position = node.position;
        m_nodes.back().named = node.named;
    }
    else
        m_passed.resize( node.firstPassed );
}

bool TextSerializer::SerializePlainValue( const Type& type, const char* name, void* value )
{
    if ( !IsLoading() )
    {
        UtfStringView text;
        PodBuffer buffer;
        if ( const UtfString* known = EnumToName( type, value ) )
            text = *known;
        else if ( !PodToView( text, buffer, type, value ) )
            return false;
        m_nodes.back().tree->AddChild( name, text );
        return true;
    }
    const Child* const child = Take( name );
    if ( !child )
        return false;
    const UtfString& text = child->second.GetValue();
    if ( text.empty() && child->second.HasChildren() )
        FailAt( *child, type );
    if ( NameToEnum( value, type, text ) )
        return true;
    std::optional<ReadingScope> scope; // what is logged of a number that goes on, as in "1,5", names the key
    if ( const ReadingScope* const file = ReadingScope::GetInnermost(); file && GoesOnBehindNumber( text ) )
    {
        UtfString place = GetPlace();
        AppendPlace( place, m_nodes.back(), *child );
        scope.emplace( file->GetText(), ": ", place.View() );
    }
    if ( !TextToPod( value, type, text ) )
        FailAt( *child, type );
    return true;
}

bool TextSerializer::SerializeBytes( const char* name, Vector<std::uint8_t>& bytes )
{
    if ( !IsLoading() )
    {
        UtfString text;
        text.reserve( bytes.size() * 2 );
        for ( const std::uint8_t byte : bytes )
        {
            text += cHexDigits[byte >> 4];
            text += cHexDigits[byte & 15];
        }
        m_nodes.back().tree->AddChild( name, text );
        return true;
    }
    const Child* const child = Take( name );
    if ( !child )
        return false;
    const UtfStringView text = child->second.GetValue();
    Vector<std::uint8_t> read( bytes.get_stored_allocator() );
    read.reserve( text.size() / 2 );
    for ( std::size_t i = 0; i < text.size(); i += 2 )
    {
        const int high = HexValue( text[i] );
        const int low = i + 1 < text.size() ? HexValue( text[i + 1] ) : -1;
        if ( high < 0 || low < 0 )
            FailAt( *child, *GetTypeRegistry().GetType<std::uint8_t>() );
        read.push_back( std::uint8_t( high << 4 | low ) );
    }
    bytes.swap( read );
    return true;
}

bool TextSerializer::SerializeNull( bool isNull )
{
    if ( !IsLoading() )
    {
        if ( isNull )
            m_nodes.back().tree->AddChild( cNull );
        return isNull;
    }
    const Child* const next = Peek();
    isNull = next && next->first == cNull;
    if ( isNull )
        SkipValue();
    return isNull;
}

const Type* TextSerializer::SerializeElementType( const Type* type )
{
    if ( !IsLoading() )
        return type;
    const Child* const next = Peek();
    if ( !next )
        return nullptr;
    type = GetTypeRegistry().FindTypeByName( next->first );
    if ( !type )
    {
        SkipValue();
        Fail( StringFormat( "Can not find amorphic type: `%s`", next->first.c_str() ) );
    }
    return type;
}

void TextSerializer::ExpectElement( const Type& type )
{
    const Child* const next = Peek();
    if ( next && next->first == type.GetName() )
        return;
    SkipValue();
    Fail(
        StringFormat( "`%s` where a `%s` belongs", next ? next->first.c_str() : "nothing", type.GetName() ) );
}

void TextSerializer::LogUnknown( const Type& type )
{
    const Node& node = m_nodes.back();
    if ( !IsLoading() || node.isInline || !IsLoggingEnabled() )
        return;
    const auto log = [&]( UtfStringView text )
    {
        const std::uint64_t hash = std::uint64_t( type.GetHash() ) << 32 | StringHash::CalcHash( text );
        if ( !text.empty() && m_unknown.insert( hash ).second )
            LogWithLocation(
                Message( GetPlace().c_str(), ": `", text, "` means nothing to a `", type.GetName(), "`" ) );
    };
    if ( !node.isTextTaken )
        log( node.child->second.GetValue() );
    for ( std::size_t i = node.firstPassed; i < m_passed.size(); ++i )
        if ( m_passed[i] )
            log( m_passed[i]->first );
    if ( node.named )
        log( node.named->first );
    for ( auto child = node.next; child != node.tree->end(); ++child )
        log( child->first );
}

UtfString TextSerializer::GetPlace() const
{
    constexpr std::size_t cMaxNames = 20;
    UtfString place;
    std::size_t i = 1;
    if ( m_nodes.size() > cMaxNames )
    {
        place = "...";
        i = m_nodes.size() - cMaxNames;
    }
    for ( ; i < m_nodes.size(); ++i )
        if ( m_nodes[i].child && !m_nodes[i].isInline )
            AppendPlace( place, m_nodes[i - 1], *m_nodes[i].child );
    return place;
}

void TextSerializer::AppendPlace( UtfString& place, const Node& parent, const Child& child )
{
    if ( !place.empty() )
        place += '.';
    place += child.first;
    if ( parent.holdsElements )
        place += StringFormat( "[%d]", parent.position - 1 );
}

void TextSerializer::FailAt( const Child& child, const Type& type ) const
{
    UtfString message = GetPlace();
    AppendPlace( message, m_nodes.back(), child );
    const UtfString& text = child.second.GetValue();
    message += text.empty() && child.second.HasChildren()
                   ? StringFormat( ": a block where a `%s` belongs", type.GetName() )
                   : StringFormat( ": `%s` is no %s", text.c_str(), type.GetName() );
    throw SerializeException( std::move( message ) );
}

} // namespace Vorl
