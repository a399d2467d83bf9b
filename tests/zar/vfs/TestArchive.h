#pragma once

#include <atomic>
#include <functional>
#include <map>
#include <string>
#include <vector>

#include <vorl/vfs/Vfs.h>

using Names = std::vector<std::string>;

/// Files in memory. A test changes them and says so.
class TestArchive : public Vorl::VfsArchive
{
public:
    explicit TestArchive( std::map<std::string, std::string> contents, std::uint64_t stamp = 1 )
        : files( std::move( contents ) )
    {
        for ( const auto& [name, text] : files )
            table.Insert( name, { text.size(), stamp } );
    }

    void Mounted( const Vorl::VfsMount& ) override {}

    bool Read( Vorl::UtfStringView path, Vorl::ArrayView<char> buffer, std::uint64_t offset,
        const Vorl::VfsReadCallback& callback ) override
    {
        if ( declined > 0 )
            return --declined, false;
        const std::string text = files.at( std::string( path ) ).substr( offset, buffer.size() );
        text.copy( buffer.data(), text.size() );
        // The answer comes with the next update, as that of an archive without threads.
        answers.push_back(
            [callback, size = text.size()] {
                callback( { { Vorl::VfsState::Done }, size } );
            } );
        return true;
    }

    bool Contains( Vorl::UtfStringView path ) override { return table.Find( path ); }

    void Update() override
    {
        for ( const auto& answer : std::exchange( answers, {} ) )
            answer();
        if ( const auto report = std::exchange( reportNext, {} ) )
            m_listeners.Call( report );
    }

    const Vorl::VfsDirView* GetFileTable() override { return &table; }

    std::map<std::string, std::string> files;
    Vorl::VfsDirView table;
    std::atomic<int> declined = 0; ///< how many reads there is no room for
    std::vector<std::function<void()>> answers;
    std::function<void( Vorl::VfsArchiveListener& )> reportNext; ///< what Update tells the listeners
};

/// Writes down what it is told: "+" for added, "*" for modified, "-" for removed files, "<" and ">" around.
struct RecordingListener : Vorl::VfsListener
{
    void OnBeginChanges() override { events.push_back( "<" ); }

    void OnEndChanges() override { events.push_back( ">" ); }

    void OnFilesAdded( Vorl::VfsNames names, Vorl::VfsRecords ) override { Add( "+", names ); }

    void OnFilesModified( Vorl::VfsNames names, Vorl::VfsRecords ) override { Add( "*", names ); }

    void OnFilesRemoved( Vorl::VfsNames names ) override { Add( "-", names ); }

    void Add( const std::string& sign, Vorl::VfsNames names )
    {
        for ( const Vorl::UtfString& name : names )
            events.push_back( sign + name.c_str() );
    }

    Names Take() { return std::exchange( events, {} ); }

    Names events;
};
