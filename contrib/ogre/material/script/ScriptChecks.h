#pragma once

#include <map>
#include <string>
#include <string_view>
#include <vector>

#include <OgreScriptCompiler.h>

/// Finds what the library's compiler would drop in silence, never finish or crash on. Each check throws, with the file
/// and the line. Only the parser includes this.
namespace Vorl
{

inline constexpr std::size_t cDeepestInScripts = 32; ///< of blocks, bases, variables and imports

[[noreturn]] void RefuseScript( std::string_view file, unsigned line, std::string_view message );

/// Braces, quotations and comments have to be closed, and blocks must not be nested too deeply. Answers the text
/// with a blank behind each brace, as the library would take "{glow" for one word.
[[nodiscard]] std::string CheckBraces( const std::string& file, std::string_view text );

/// Braces have to end the head of a block. The library makes others into a tree that is not the one meant.
void CheckBlocks( const Ogre::ConcreteNodeList& words );

/// What an "import" names has to be in the file that it names.
void CheckImport( const Ogre::ConcreteNode& import, const Ogre::ConcreteNodeList& imported );

/// Working bases and variables in has to come to an end. Both go by their names alone, wherever they stand.
class ExpansionCheck
{
public:
    void AddFile( const Ogre::ConcreteNodeList& words );
    void Run();

private:
    /// A base or a variable that another one takes in.
    struct Use
    {
        std::string name;
        const Ogre::ConcreteNode* place;
    };

    struct Entry
    {
        std::vector<Use> uses;
        bool isUnderWay = false;
        std::size_t depth = 0; ///< 0 until it has been followed
        std::size_t size = 1;  ///< itself and all that it takes in, however indirectly
    };

    using Entries = std::map<std::string, Entry>;

    void AddWord( const Ogre::ConcreteNode& word, Entry& block );
    static void Follow( Entries& entries, Entry& entry, const std::string& kind, std::size_t level );

    Entries m_blocks; ///< those at the top, with the bases of the blocks inside them too
    Entries m_variables;
};

} // namespace Vorl
