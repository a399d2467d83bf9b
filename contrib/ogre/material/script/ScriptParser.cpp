#include <contrib/ogre/material/script/ScriptParser.h>

#include <algorithm>
#include <map>
#include <utility>

#include <OgreScriptCompiler.h>

#include <contrib/ogre/lock/OgreLock.h>
#include <contrib/ogre/material/script/ScriptChecks.h>
#include <vorl/report/Report.h>

namespace Vorl
{

namespace
{

constexpr std::string_view cByteOrderMark = "\xEF\xBB\xBF";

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
        m_expansionCheck.Run();
        {
            const OgreLock lock;
            Ogre::ScriptCompiler compiler;
            compiler.setListener( this );
            compiler.registerCustomWordId( "raytracing_program" );
            compiler.registerCustomWordId( "raytracing_program_ref" );
            compiler.compile( words, Ogre::BLANKSTRING );
        }
        for ( const Error& error : m_errors )
        {
            Assert( error.text.c_str() );
            ScriptNode* owner = nullptr;
            for ( ScriptNode& block : m_blocks )
                if ( block.file == error.file && block.line <= error.line &&
                     ( !owner || owner->line <= block.line ) )
                    owner = &block;
            if ( owner )
                owner->lacksParts = true;
        }
        return std::move( m_blocks );
    }

private:
    struct Error
    {
        std::string file;
        unsigned line;
        std::string text;
    };

    /// The words of a file, after those of all that it imports have been filed.
    Ogre::ConcreteNodeListPtr ReadWords( const std::string& file, std::string text )
    {
        if ( text.starts_with( cByteOrderMark ) )
            text.erase( 0, cByteOrderMark.size() );
        text = CheckBraces( file, text );
        const auto words = std::make_shared<Ogre::ConcreteNodeList>();
        {
            const OgreLock lock;
            Ogre::ScriptCompiler compiler;
            compiler.setListener( this );
            m_wanted = words.get();
            compiler.compile( text, file, Ogre::BLANKSTRING );
        }

        CheckBlocks( *words );
        m_expansionCheck.AddFile( *words );
        m_importing.push_back( file );
        for ( const Ogre::ConcreteNodePtr& word : *words )
            if ( word->type == Ogre::CNT_IMPORT && word->children.size() == 2 )
                Import( word->children.back()->token, *word );
        m_importing.pop_back();
        return words;
    }

    void Import( const std::string& file, const Ogre::ConcreteNode& place )
    {
        if ( std::ranges::count( m_importing, file ) > 0 || m_importing.size() == cDeepestInScripts )
            RefuseScript( place.file, place.line, "the imports of \"" + file + "\" never end" );
        if ( !m_imports.contains( file ) )
        {
            std::optional<std::string> text = m_readImport( file );
            if ( !text )
                RefuseScript( place.file, place.line, "there is no \"" + file + "\" to import" );
            m_imports[file] = ReadWords( file, std::move( *text ) );
        }
        CheckImport( place, *m_imports[file] );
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
            m_errors.push_back( { file, unsigned( line ),
                FormatScriptError( file, line, Ogre::ScriptCompiler::formatErrorCode( code ), message ) } );
    }

    const ScriptReader& m_readImport;
    Ogre::ConcreteNodeList* m_wanted = nullptr;
    ExpansionCheck m_expansionCheck;
    std::vector<std::string> m_importing;
    std::map<std::string, Ogre::ConcreteNodeListPtr> m_imports;
    std::vector<ScriptNode> m_blocks;
    std::vector<Error> m_errors;
};

} // namespace

std::vector<ScriptNode> ParseScript(
    const std::string& file, const std::string& text, const ScriptReader& readImport )
{
    return Parser( readImport ).Parse( file, text );
}

} // namespace Vorl
