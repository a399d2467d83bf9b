#include <vorl/base/SplitString.h>

#include <vorl/base/Utf8.h>

namespace Vorl
{

namespace
{

template<class Add>
void Split( UtfStringView text, UtfStringView delimiters, bool compress, UtfStringView quotes, Add add )
{
    text = text.substr( 0, text.find( '\0' ) );
    while ( !text.empty() )
    {
        if ( compress )
        {
            const std::size_t begin = Utf8FindInSet( text, delimiters, SetSearch::FirstNotOf );
            if ( begin == text.npos )
                return;
            text.remove_prefix( begin );
        }
        const UtfStringView first = text.substr( 0, Utf8ByteOffset( text, 1 ) );
        const bool quoted = Utf8FindInSet( first, quotes, SetSearch::FirstOf ) == 0;
        if ( quoted )
            text.remove_prefix( first.size() );

        const std::size_t end = Utf8FindInSet( text, quoted ? first : delimiters, SetSearch::FirstOf );
        const bool open = end == text.npos;
        const UtfStringView token = text.substr( 0, end );
        // Of the quoted pieces that are empty, an open one counts with compression and a closed one without.
        if ( !token.empty() || !quoted || compress == open )
            add( token );
        if ( open )
            return;
        text.remove_prefix( end );
        text.remove_prefix( Utf8ByteOffset( text, 1 ) );
        if ( text.empty() && !quoted && !compress )
            add( text );
    }
}

} // namespace

SmallVector<UtfStringView, 3> SplitStringAnyOf(
    UtfStringView text, UtfStringView delimiters, bool compress, UtfStringView quotes )
{
    SmallVector<UtfStringView, 3> tokens;
    Split( text, delimiters, compress, quotes, [&]( UtfStringView token ) { tokens.push_back( token ); } );
    return tokens;
}

Vector<UtfString>& SplitString( Vector<UtfString>& tokens, UtfStringView text, UtfStringView delimiters,
    bool compress, UtfStringView quotes )
{
    tokens.clear();
    Split( text, delimiters, compress, quotes, [&]( UtfStringView token ) { tokens.emplace_back( token ); } );
    return tokens;
}

} // namespace Vorl
