#pragma once

#include <atomic>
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

/// Reads notes word by word. "needs X" names a dependency, "loads X" loads another note at once, "broken" and
/// "throws" are faults.
class NotePlugin final : public Vorl::ResourcePluginOf<Note>
{
public:
    explicit NotePlugin( Vorl::ResourceManager& manager )
        : ResourcePluginOf( { "note" } )
        , m_manager( manager )
    {
    }

    std::atomic<int> prepared = 0;

private:
    /// Whatever folder it is in.
    Vorl::UtfString GetResourceName( Vorl::UtfStringView path ) const override
    {
        return path.substr( path.rfind( '\\' ) + 1 );
    }

    bool Prepare( Note& note, Vorl::MemoryStream& file ) override
    {
        ++prepared;
        std::istringstream words( std::string( file.GetData(), std::size_t( file.GetSize() ) ) );
        for ( std::string word; words >> word; )
            if ( word == "needs" && words >> word )
                note.AddDependency<Note>( word.c_str() );
            else if ( word == "loads" && words >> word )
            {
                const auto other = m_manager.Load<Note>( word.c_str() );
                note.text += other ? "(" + other->text + ")" : "(-)";
            }
            else if ( word == "throws" )
                throw std::runtime_error( "no note" );
            else
                note.text += word;
        return note.text.find( "broken" ) == std::string::npos;
    }

    void Unload( Note& note ) override { note.text.clear(); }

    Vorl::ResourceManager& m_manager;
};
