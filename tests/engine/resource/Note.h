#pragma once

#include <atomic>
#include <functional>
#include <map>
#include <sstream>
#include <string>

#include <vorl/io/MemoryStream.h>
#include <vorl/resource/ResourceManager.h>
#include <vorl/resource/ResourcePlugin.h>

/// A resource for tests: a text, and what it needs.
struct Note : Vorl::SelfAware<Note, Vorl::Resource>
{
    using SelfAware::SelfAware;

    std::string text;
};

/// Reads notes word by word. "needs X" names a dependency, "likes X" an optional one, "loads X" loads another note at
/// once, "broken" and "throws" are faults, "calls" calls the test. Where a file holds several, each is a line that
/// begins with its name.
class NotePlugin final : public Vorl::ResourcePluginOf<Note>
{
public:
    explicit NotePlugin( Vorl::ResourceManager& manager, Vorl::ResourceOptions options = {} )
        : ResourcePluginOf( { "note" }, options )
        , m_manager( manager )
        , m_hasLines( options.severalInFile )
    {
    }

    std::atomic<int> prepared = 0;
    std::function<void( Note& )> onCall;
    std::function<void()> onCreate = [] {};

private:
    Vorl::SharedPtr<Vorl::Resource> Create( Vorl::UtfStringView name ) override
    {
        onCreate();
        return Vorl::MakeShared<Note>( name );
    }

    /// Whatever folder it is in.
    Vorl::UtfString GetResourceName( Vorl::UtfStringView path ) const override
    {
        return path.substr( path.rfind( '\\' ) + 1 );
    }

    /// The lines of a file by their first words.
    static std::map<std::string, std::string> ReadLines( Vorl::MemoryStream& file )
    {
        std::map<std::string, std::string> lines;
        std::istringstream text( std::string( file.GetData(), std::size_t( file.GetSize() ) ) );
        for ( std::string name; text >> name; )
            std::getline( text, lines[name] );
        return lines;
    }

    Vorl::Optional<Vorl::Vector<Vorl::UtfString>> ListResources(
        Vorl::UtfStringView, Vorl::MemoryStream& file ) override
    {
        Vorl::Vector<Vorl::UtfString> names;
        for ( const auto& [name, line] : ReadLines( file ) )
            if ( name == "broken" )
                return std::nullopt;
            else
                names.push_back( name.c_str() );
        return names;
    }

    bool Prepare( Note& note, Vorl::MemoryStream& file ) override
    {
        ++prepared;
        std::istringstream words( m_hasLines ? ReadLines( file )[note.GetName().c_str()]
                                             : std::string( file.GetData(), std::size_t( file.GetSize() ) ) );
        for ( std::string word; words >> word; )
            if ( word == "needs" && words >> word )
                note.AddDependency<Note>( word.c_str() );
            else if ( word == "likes" && words >> word )
                note.AddOptionalDependency( GetType(), word.c_str() );
            else if ( word == "loads" && words >> word )
            {
                const auto other = m_manager.Load<Note>( word.c_str() );
                note.text += other ? "(" + other->text + ")" : "(-)";
            }
            else if ( word == "calls" )
                onCall( note );
            else if ( word == "throws" )
                throw std::runtime_error( "no note" );
            else
                note.text += word;
        return note.text.find( "broken" ) == std::string::npos;
    }

    void Unload( Note& note ) override { note.text.clear(); }

    Vorl::ResourceManager& m_manager;
    const bool m_hasLines;
};
