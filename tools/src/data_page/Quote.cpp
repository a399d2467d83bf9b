#include <data_page/Quote.h>

#include <algorithm>
#include <fstream>
#include <stdexcept>

namespace DataPage
{

namespace
{

using Lines = std::vector<std::string>;

std::size_t GetIndent( std::string_view line )
{
    return std::min( line.find_first_not_of( ' ' ), line.size() );
}

/// Whether a line begins with a word, and not just with its letters.
bool Has( std::string_view line, std::string_view word )
{
    const std::string_view text = line.substr( GetIndent( line ) );
    return text.starts_with( word ) && ( text.size() == word.size() || text[word.size()] == ' ' );
}

Lines Read( const std::string& path )
{
    std::ifstream file( path );
    Lines lines;
    for ( std::string line; std::getline( file, line ); )
        lines.push_back( line );
    return lines;
}

/// From the line with the word to the brace that ends its block, if it has one.
Lines Cut( const Lines& lines, std::string_view word )
{
    const auto first = std::ranges::find_if( lines, [&]( const auto& line ) { return Has( line, word ); } );
    if ( first == lines.end() )
        return {};
    auto last = first + 1;
    if ( last != lines.end() && Has( *last, "{" ) )
        last = std::ranges::find( last, lines.end(), std::string( GetIndent( *first ), ' ' ) + "}" ) + 1;
    return { first, last };
}

} // namespace

std::string Quote( const std::string& file, const std::vector<std::string_view>& words )
{
    Lines lines = Read( SAMPLES + file );
    for ( const std::string_view word : words )
        lines = Cut( lines, word );
    if ( lines.empty() )
        throw std::runtime_error( file + " has no " + std::string( words.empty() ? "text" : words.back() ) );
    std::string text = "```\n";
    for ( const std::string& line : lines )
        text.append( line, std::min( GetIndent( lines.front() ), line.size() ) ) += '\n';
    return text + "```\n\n";
}

} // namespace DataPage
