#include <contrib/ogre/material/script/ScriptChecks.h>

#include <algorithm>
#include <stdexcept>
#include <utility>

#include <contrib/ogre/material/script/ScriptNode.h>

namespace Vorl
{

namespace
{

constexpr std::size_t cLargestExpansion = 100'000;
constexpr std::string_view cWordEnds = " \t\r\n{}:";

std::string Unquote( std::string word )
{
    std::erase( word, '"' );
    return word;
}

/// Empty when it has none.
std::string GetBlockName( const Ogre::ConcreteNode& block )
{
    auto name = block.children.begin();
    if ( block.token == "abstract" && name != block.children.end() )
        ++name;
    return name == block.children.end() ? "" : Unquote( ( *name )->token );
}

bool IsBlock( const Ogre::ConcreteNode& word )
{
    return word.children.size() >= 2 && ( *++word.children.rbegin() )->type == Ogre::CNT_LBRACE &&
           word.children.back()->type == Ogre::CNT_RBRACE;
}

} // namespace

void RefuseScript( std::string_view file, unsigned line, std::string_view message )
{
    throw std::runtime_error( FormatScriptError( file, line, "syntax error", message ) );
}

std::string CheckBraces( const std::string& file, std::string_view text )
{
    std::string spaced;
    std::size_t copied = 0;
    std::vector<unsigned> open;
    unsigned line = 1;
    unsigned openerLine = 0;
    std::string_view closer; // of the comment or the quotation under way
    bool isInWord = false;   // there, as in a path, neither begins
    for ( std::size_t at = 0; at < text.size(); ++at )
    {
        const std::string_view rest = text.substr( at );
        line += rest[0] == '\n';
        if ( closer.empty() )
            openerLine = line;
        if ( closer == "\"" && rest.starts_with( "\\\"" ) )
            ++at;
        else if ( !closer.empty() )
            at += rest.starts_with( closer ) ? std::exchange( closer, {} ).size() - 1 : 0;
        else if ( !isInWord && rest[0] == '"' )
            closer = "\"";
        else if ( !isInWord && ( rest.starts_with( "//" ) || rest.starts_with( "/*" ) ) )
            closer = text[++at] == '/' ? "\n" : "*/";
        else
        {
            isInWord = cWordEnds.find( rest[0] ) == cWordEnds.npos;
            if ( rest[0] == '{' && open.size() == cDeepestInScripts )
                RefuseScript( file, line, "blocks are nested too deeply" );
            else if ( rest[0] == '{' )
                open.push_back( line );
            else if ( rest[0] == '}' && open.empty() )
                RefuseScript( file, line, "\"}\" closes nothing" );
            else if ( rest[0] == '}' )
                open.pop_back();
            if ( rest[0] == '{' || rest[0] == '}' )
            {
                spaced.append( text, copied, at + 1 - copied ) += ' ';
                copied = at + 1;
            }
        }
    }
    if ( closer == "\"" || closer == "*/" )
        RefuseScript(
            file, openerLine, closer == "\"" ? "a quotation is never closed" : "a comment is never closed" );
    if ( !open.empty() )
        RefuseScript( file, open.back(), "\"{\" is never closed" );
    return spaced.append( text, copied );
}

void CheckBlocks( const Ogre::ConcreteNodeList& words )
{
    for ( const Ogre::ConcreteNodePtr& word : words )
    {
        const bool isBrace = word->type == Ogre::CNT_LBRACE || word->type == Ogre::CNT_RBRACE;
        const bool isInPlace =
            word->parent && IsBlock( *word->parent ) && ( word == words.back() || word == *++words.rbegin() );
        if ( isBrace && !isInPlace )
            RefuseScript( word->file, word->line, "a brace belongs to no block" );
        CheckBlocks( word->children );
    }
}

void CheckImport( const Ogre::ConcreteNode& import, const Ogre::ConcreteNodeList& imported )
{
    const std::string& name = import.children.front()->token;
    const auto isNamed = [&]( const Ogre::ConcreteNodePtr& word )
    { return IsBlock( *word ) && GetBlockName( *word ) == name; };
    if ( name != "*" && std::ranges::none_of( imported, isNamed ) )
        RefuseScript( import.file, import.line,
            "there is no \"" + name + "\" in \"" + import.children.back()->token + '"' );
}

void ExpansionCheck::AddFile( const Ogre::ConcreteNodeList& words )
{
    for ( const Ogre::ConcreteNodePtr& word : words )
        AddWord( *word, m_blocks[GetBlockName( *word )] );
}

void ExpansionCheck::AddWord( const Ogre::ConcreteNode& word, Entry& block )
{
    if ( word.type == Ogre::CNT_VARIABLE_ASSIGN && word.children.size() == 2 )
    {
        Entry& variable = m_variables[word.children.front()->token];
        const std::string value = Unquote( word.children.back()->token );
        for ( std::size_t at = 0; ( at = value.find( '$', at ) ) != value.npos; ++at )
            variable.uses.push_back(
                { value.substr( at, value.find_first_of( cWordEnds, at ) - at ), &word } );
    }
    for ( const Ogre::ConcreteNodePtr& child : word.children )
        if ( word.type == Ogre::CNT_COLON )
            block.uses.push_back( { Unquote( child->token ), child.get() } );
        else
            AddWord( *child, block );
}

void ExpansionCheck::Run()
{
    for ( auto& [name, block] : m_blocks )
        Follow( m_blocks, block, "base", 1 );
    for ( auto& [name, variable] : m_variables )
        Follow( m_variables, variable, "value", 1 );
}

void ExpansionCheck::Follow( Entries& entries, Entry& entry, const std::string& kind, std::size_t level )
{
    if ( entry.depth > 0 )
        return;
    entry.isUnderWay = true;
    entry.depth = 1;
    for ( const auto& [name, place] : entry.uses )
        if ( const auto found = entries.find( name ); found != entries.end() )
        {
            Entry& used = found->second;
            if ( used.isUnderWay )
                RefuseScript( place->file, place->line, '"' + name + "\" is its own " + kind );
            if ( level < cDeepestInScripts )
                Follow( entries, used, kind, level + 1 );
            entry.depth = std::max( entry.depth, used.depth + 1 );
            entry.size += used.size;
            if ( level == cDeepestInScripts || entry.depth > cDeepestInScripts ||
                 entry.size > cLargestExpansion )
                RefuseScript( place->file, place->line, kind + "s are nested too deeply" );
        }
    entry.isUnderWay = false;
}

} // namespace Vorl
