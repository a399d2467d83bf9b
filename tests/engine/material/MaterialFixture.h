#pragma once

#include <fstream>
#include <thread>

#include <gmock/gmock.h>

#include <contrib/ogre/material/PassRecord.h>
#include <contrib/ogre/material/TestLibrary.h>
#include <support/ReportRecorder.h>
#include <support/TemporaryFolder.h>
#include <vorl/material/Material.h>
#include <vorl/resource/ResourceManager.h>
#include <vorl/vfs/DiskArchive.h>
#include <vorl/vfs/Vfs.h>

/// A resource manager over a folder of its own, without a render system.
struct MaterialFixture : testing::Test
{
    ~MaterialFixture() override { manager.Shutdown(); }

    void Start()
    {
        vfs.AddAndWait( Vorl::VfsMountRequest{
            .mounts = { { "", Vorl::MakeShared<Vorl::DiskArchive>( folder / "" ) } } } );
        manager.Initialize( &vfs );
    }

    /// As editors do it: the whole file appears at once.
    void Write( const std::string& path, const std::string& bytes )
    {
        std::ofstream( folder / ".saved" ) << bytes;
        std::filesystem::rename( folder / ".saved", folder / path );
    }

    Vorl::SharedPtr<Vorl::Material> Load( const char* name ) { return manager.Load<Vorl::Material>( name ); }

    /// Whether it comes true within some seconds.
    static bool Eventually( const std::function<bool()>& condition )
    {
        for ( int tries = 0; tries < 10'000;
              ++tries, std::this_thread::sleep_for( std::chrono::milliseconds( 1 ) ) )
            if ( condition() )
                return true;
        return false;
    }

    TemporaryFolder folder;
    ReportRecorder reports;
    TestLibrary library;
    Vorl::Vfs vfs;
    Vorl::ResourceManager manager;
};
