#pragma once

#include <engine/resource/Note.h>

#include <filesystem>

#include <gmock/gmock.h>

#include <support/Eventually.h>
#include <support/ReportRecorder.h>
#include <support/TemporaryFolder.h>
#include <support/WholeFiles.h>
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

    void Write( const char* path, const char* text ) { WriteWholeFile( folder / path, text ); }

    std::string Load( const char* name )
    {
        const SharedPtr<Note> note = manager.Load<Note>( name );
        return note ? note->text : "none";
    }

    ResourceState GetState( const char* name )
    {
        return manager.FindResource( name, GetTypeHash<Note>() )->GetState();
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
