#include <contrib/ogre/material/script/ScriptParser.h>

#include <algorithm>
#include <map>
#include <set>
#include <utility>

#include <OgreScriptCompiler.h>

#include <contrib/ogre/lock/OgreLock.h>
#include <vorl/report/Report.h>

namespace Vorl
{

namespace
{

constexpr std::size_t cDeepest = 32; // of blocks, of bases and of imports

[[noreturn]] void Refuse( std::string_view file, unsigned line, std::string_view message )
{
    throw std::runtime_error( FormatScriptError( file, line, "syntax error", message ) );
}

/// The library takes a lost brace for success, and nests as deeply as the text does.
void CheckBraces( const std::string& file, std::string_view text )
{
    std::vector<unsigned> open;
    unsigned line = 1;
    std::string_view closer; // of the comment or the quotation under way
    for ( std::size_t at = 0; at < text.size(); ++at )
    {
        const std::string_view rest = text.substr( at );
        line += rest[0] == '\n';
        if ( closer == "\"" && rest.starts_with( "\\\"" ) )
            ++at;
        else if ( !closer.empty() )
            at += rest.starts_with( closer ) ? std::exchange( closer, {} ).size() - 1 : 0;
        else if ( rest[0] == '"' )
            closer = "\"";
        else if ( rest.starts_with( "//" ) || rest.starts_with( "/*" ) )
        {
            // In the middle of a word, such as a path, they begin nothing.
            if ( at == 0 || std::string_view( " \t\r\n{}\":" ).find( text[at - 1] ) != text.npos )
                closer = text[++at] == '/' ? "\n" : "*/";
        }
        else if ( rest[0] == '{' && open.size() == cDeepest )
            Refuse( file, line, "blocks are nested too deeply" );
        else if ( rest[0] == '{' )
            open.push_back( line );
        else if ( rest[0] == '}' && open.empty() )
            Refuse( file, line, "\"}\" closes nothing" );
        else if ( rest[0] == '}' )
            open.pop_back();
    }
    if ( !open.empty() )
        Refuse( file, open.back(), "\"{\" is never closed" );
}

/// The library would work a base that leads back to itself into its blocks without end.
class BaseCheck
{
public:
    void AddFile( const Ogre::ConcreteNodeList& words )
    {
        for ( const Ogre::ConcreteNodePtr& block : words )
        {
            auto name = block->children.begin();
            if ( block->token == "abstract" && name != block->children.end() )
                ++name;
            if ( name != block->children.end() )
                AddBases( *block, m_bases[Unquote( ( *name )->token )] );
        }
    }

    void Run()
    {
        for ( const auto& [name, bases] : m_bases )
            Follow( name );
    }

private:
    using Bases = std::vector<const Ogre::ConcreteNode*>;

    static std::string Unquote( std::string word )
    {
        std::erase( word, '"' );
        return word;
    }

    /// Those of the blocks inside it too.
    static void AddBases( const Ogre::ConcreteNode& word, Bases& bases )
    {
        for ( const Ogre::ConcreteNodePtr& child : word.children )
            if ( word.type == Ogre::CNT_COLON )
                bases.push_back( child.get() );
            else
                AddBases( *child, bases );
    }

    void Follow( const std::string& name )
    {
        if ( !m_bases.contains( name ) || m_sound.contains( name ) )
            return;
        m_path.push_back( name );
        for ( const Ogre::ConcreteNode* word : m_bases[name] )
        {
            const std::string base = Unquote( word->token );
            if ( std::ranges::count( m_path, base ) > 0 )
                Refuse( word->file, word->line, '"' + base + "\" is its own base" );
            if ( m_path.size() == cDeepest )
                Refuse( word->file, word->line, "bases are nested too deeply" );
            Follow( base );
        }
        m_path.pop_back();
        m_sound.insert( name );
    }

    std::map<std::string, Bases> m_bases; ///< by the name of a block at the top
    std::set<std::string> m_sound;
    std::vector<std::string> m_path;
};

/// Adds the blocks and properties of a list. Words that are left after variables have been put in are all atoms.
void Convert( const Ogre::AbstractNodeList& nodes, std::vector<ScriptNode>& converted )
{
    for ( const Ogre::AbstractNodePtr& source : nodes )
    {
        ScriptNode node{ .word = source->getValue(), .file = source->file, .line = source->line };
        const Ogre::AbstractNodeList* values = nullptr;
        if ( source->type == Ogre::ANT_PROPERTY )
            values = &static_cast<const Ogre::PropertyAbstractNode&>( *source ).values;
        else if ( source->type == Ogre::ANT_OBJECT )
        {
            const auto& block = static_cast<const Ogre::ObjectAbstractNode&>( *source );
            if ( block.abstract )
                continue;
            values = &block.values;
            node.isBlock = true;
            node.name = block.name;
            Convert( block.children, node.children );
        }
        else if ( source->type != Ogre::ANT_ATOM ) // a word alone in its line is a property without values
            continue;
        if ( values )
            for ( const Ogre::AbstractNodePtr& value : *values )
                node.values.push_back( value->getValue() );
        converted.push_back( std::move( node ) );
    }
}

/// Runs the library's compiler up to its finished tree.
class Parser final : Ogre::ScriptCompilerListener
{
public:
    explicit Parser( const ScriptReader& readImport )
        : m_readImport( readImport )
    {
    }

    std::vector<ScriptNode> Parse( const std::string& file, const std::string& text )
    {
        const Ogre::ConcreteNodeListPtr words = ReadWords( file, text );
        m_baseCheck.Run();
        {
            const OgreLock lock;
            Ogre::ScriptCompiler compiler;
            compiler.setListener( this );
            compiler.registerCustomWordId( "raytracing_program" );
            compiler.registerCustomWordId( "raytracing_program_ref" );
            compiler.compile( words, Ogre::BLANKSTRING );
        }
        for ( const std::string& error : m_errors )
            Assert( error.c_str() );
        return std::move( m_blocks );
    }

private:
    /// The words of a file, after those of all that it imports have been filed.
    Ogre::ConcreteNodeListPtr ReadWords( const std::string& file, const std::string& text )
    {
        CheckBraces( file, text );
        const auto words = std::make_shared<Ogre::ConcreteNodeList>();
        {
            const OgreLock lock;
            Ogre::ScriptCompiler compiler;
            compiler.setListener( this );
            m_wanted = words.get();
            compiler.compile( text, file, Ogre::BLANKSTRING );
        }

        m_baseCheck.AddFile( *words );
        m_importing.push_back( file );
        for ( const Ogre::ConcreteNodePtr& word : *words )
            if ( word->type == Ogre::CNT_IMPORT && word->children.size() == 2 )
                Import( word->children.back()->token, *word );
        m_importing.pop_back();
        return words;
    }

    void Import( const std::string& file, const Ogre::ConcreteNode& place )
    {
        if ( std::ranges::count( m_importing, file ) > 0 || m_importing.size() == cDeepest )
            Refuse( place.file, place.line, "the imports of \"" + file + "\" never end" );
        if ( m_imports.contains( file ) )
            return;
        const std::optional<std::string> text = m_readImport( file );
        if ( !text )
            Refuse( place.file, place.line, "there is no \"" + file + "\" to import" );
        m_imports[file] = ReadWords( file, *text );
    }

    Ogre::ConcreteNodeListPtr importFile( Ogre::ScriptCompiler*, const Ogre::String& name ) override
    {
        return m_imports.contains( name ) ? m_imports[name] : std::make_shared<Ogre::ConcreteNodeList>();
    }

    // Taking the words away leaves that run nothing more to do.
    void preConversion( Ogre::ScriptCompiler*, Ogre::ConcreteNodeListPtr words ) override
    {
        if ( m_wanted )
            std::exchange( m_wanted, nullptr )->swap( *words );
    }

    bool postConversion( Ogre::ScriptCompiler*, const Ogre::AbstractNodeListPtr& tree ) override
    {
        Convert( *tree, m_blocks );
        return false;
    }

    void handleError( Ogre::ScriptCompiler*, Ogre::uint32 code, const Ogre::String& file, int line,
        const Ogre::String& message ) override
    {
        // Which words are known is for the translators to say.
        if ( code != Ogre::ScriptCompiler::CE_UNEXPECTEDTOKEN &&
             code != Ogre::ScriptCompiler::CE_DEPRECATEDSYMBOL )
            m_errors.push_back(
                FormatScriptError( file, line, Ogre::ScriptCompiler::formatErrorCode( code ), message ) );
    }

    const ScriptReader& m_readImport;
    Ogre::ConcreteNodeList* m_wanted = nullptr;
    BaseCheck m_baseCheck;
    std::vector<std::string> m_importing;
    std::map<std::string, Ogre::ConcreteNodeListPtr> m_imports;
    std::vector<ScriptNode> m_blocks;
    std::vector<std::string> m_errors;
};

} // namespace

std::vector<ScriptNode> ParseScript(
    const std::string& file, const std::string& text, const ScriptReader& readImport )
{
    return Parser( readImport ).Parse( file, text );
}

} // namespace Vorl
