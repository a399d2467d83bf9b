#pragma once

#include <gmock/gmock.h>

#include <contrib/ogre/material/PassRecord.h>
#include <contrib/ogre/material/TestLibrary.h>
#include <support/Eventually.h>
#include <support/ReportRecorder.h>
#include <support/TemporaryFolder.h>
#include <support/WholeFiles.h>
#include <vorl/material/Material.h>
#include <vorl/resource/ResourceManager.h>
#include <vorl/vfs/DiskArchive.h>
#include <vorl/vfs/Vfs.h>

/// A resource manager over a folder of its own, without a render system.
struct MaterialFixture : testing::Test
{
    void TearDown() override { manager.Shutdown(); } // while those who listen to it are whole

    void Start()
    {
        vfs.AddAndWait( Vorl::VfsMountRequest{
            .mounts = { { "", Vorl::MakeShared<Vorl::DiskArchive>( folder / "" ) } } } );
        manager.Initialize( &vfs );
    }

    void Write( const std::string& path, const std::string& bytes )
    {
        WriteWholeFile( folder / path, bytes );
    }

    Vorl::SharedPtr<Vorl::Material> Load( const char* name ) { return manager.Load<Vorl::Material>( name ); }

    TemporaryFolder folder;
    ReportRecorder reports;
    TestLibrary library;
    Vorl::Vfs vfs;
    Vorl::ResourceManager manager;
};
