#pragma once

#include <engine/resource/Note.h>

#include <filesystem>
#include <fstream>
#include <thread>

#include <gmock/gmock.h>

#include <support/ReportRecorder.h>
#include <support/TemporaryFolder.h>
#include <vorl/vfs/DiskArchive.h>
#include <vorl/vfs/Vfs.h>

using namespace Vorl;

/// A manager of notes over a folder of its own.
struct ResourceManagerTest : testing::Test
{
    explicit ResourceManagerTest( Vorl::ResourceOptions options = {} )
        : plugin( MakeUnique<NotePlugin>( manager, options ).release() )
    {
        manager.AddPlugin( UniquePtr<ResourcePlugin>( plugin ) );
        manager.Initialize( &vfs );
    }

    ~ResourceManagerTest() override { manager.Shutdown(); }

    void Mount()
    {
        vfs.AddAndWait( VfsMountRequest{ .mounts = { { "", MakeShared<DiskArchive>( folder / "" ) } } } );
    }

    void Write( const char* path, const char* text )
    {
        // As editors do it: the whole file appears at once.
        std::ofstream( folder / ".saved" ) << text;
        std::filesystem::rename( folder / ".saved", folder / path );
    }

    std::string Load( const char* name )
    {
        const SharedPtr<Note> note = manager.Load<Note>( name );
        return note ? note->text : "none";
    }

    ResourceState GetState( const char* name )
    {
        return manager.FindResource( name, GetTypeHash<Note>() )->GetState();
    }

    /// Whether it comes true within some seconds.
    static bool Eventually( const std::function<bool()>& condition )
    {
        for ( int tries = 0; tries < 10'000;
              ++tries, std::this_thread::sleep_for( std::chrono::milliseconds( 1 ) ) )
            if ( condition() )
                return true;
        return false;
    }

    /// Returns when the manager has heard that a file has come, or gone.
    void WaitForFile( const char* path, bool isThere )
    {
        VfsDirView files;
        do
            vfs.AddAndWait( VfsDirViewRequest{ &files } );
        while ( bool( files.Find( path ) ) != isThere );
    }

    TemporaryFolder folder;
    ReportRecorder reports;
    Vfs vfs;
    ResourceManager manager;
    NotePlugin* plugin;
};
