#include <vorl/ogre/OgreResourceGroup.h>

#include <filesystem>
#include <fstream>

#include <gtest/gtest.h>

#include <OgreDefaultHardwareBufferManager.h>
#include <OgreLogManager.h>
#include <OgreMaterialManager.h>
#include <OgreResourceGroupManager.h>
#include <OgreRoot.h>

#include <support/ReportRecorder.h>
#include <support/TemporaryFolder.h>
#include <vorl/io/MemoryStream.h>
#include <vorl/ogre/ZizirSeekableStream.h>
#include <vorl/vfs/DiskArchive.h>
#include <vorl/vfs/Vfs.h>
#include <vorl/vfs/VfsStream.h>

using namespace Vorl;

struct OgreResourceGroupTest : testing::Test
{
    OgreResourceGroupTest()
    {
        logManager.createLog( "", true, false, true );
        root = std::make_unique<Ogre::Root>( "", "", "" );
        Ogre::MaterialManager::getSingleton().initialise();
        std::filesystem::create_directories( folder / "materials" );
        std::ofstream( folder / "materials/wall.material" ) << "material wall\n{\n  technique\n  {\n  }\n}\n";
        std::ofstream( folder / "top.txt" ) << "first\nsecond";
        vfs.AddAndWait( VfsMountRequest{ .mounts = { { "", MakeShared<DiskArchive>( folder / "" ) } } } );
    }

    TemporaryFolder folder;
    ReportRecorder reports;
    Vfs vfs;
    Ogre::LogManager logManager;
    std::unique_ptr<Ogre::Root> root;
    Ogre::DefaultHardwareBufferManager buffers;
};

TEST_F( OgreResourceGroupTest, LibraryFindsScriptsAndFilesInTheFileSystem )
{
    auto& groups = Ogre::ResourceGroupManager::getSingleton();
    // A second group gets its files from the same place once the first is gone.
    for ( int round = 0; round < 2; ++round )
    {
        const OgreResourceGroup group( &vfs );
        groups.initialiseResourceGroup( "general" );
        EXPECT_TRUE( Ogre::MaterialManager::getSingleton().getByName( "wall", "general" ) );
        EXPECT_EQ( groups.openResource( "top.txt", "general" )->getLine(), "first" );
        EXPECT_EQ( groups.openResource( "none", "general", nullptr, false ), nullptr );

        const auto found = groups.findResourceFileInfo( "general", "*.material" );
        ASSERT_EQ( found->size(), 1 );
        EXPECT_EQ( found->front().filename, "materials/wall.material" );
        EXPECT_EQ( found->front().path, "materials/" );
        EXPECT_GT( found->front().uncompressedSize, 0 );

        // Files that appear later are found as well.
        std::ofstream( folder / "late" ) << "late";
        while ( !vfs.GetDirectoryStructure()->Find( "late" ) )
            std::this_thread::yield();
        EXPECT_EQ( groups.openResource( "late", "general" )->getAsString(), "late" );
        std::filesystem::remove( folder / "late" );
        while ( vfs.GetDirectoryStructure()->Find( "late" ) )
            std::this_thread::yield();
    }
    EXPECT_FALSE( groups.resourceGroupExists( "general" ) );
}

TEST_F( OgreResourceGroupTest, EngineStreamsAreDataStreams )
{
    const auto memory = MakeShared<MemoryStream>();
    memory->Write( "first\nsecond", 12 );
    for ( const SharedPtr<SeekableStream>& source : { SharedPtr<SeekableStream>( memory ),
              SharedPtr<SeekableStream>( MakeShared<VfsStream>( &vfs, "top.txt" ) ) } )
    {
        ZizirSeekableStream stream( "name", source );
        EXPECT_EQ( stream.size(), 12 );
        EXPECT_EQ( stream.getLine(), "first" );
        EXPECT_EQ( stream.tell(), 6 );
        stream.skip( -6 );
        EXPECT_EQ( stream.getAsString(), "first\nsecond" );
        EXPECT_TRUE( stream.eof() );
        stream.seek( 6 );
        EXPECT_FALSE( stream.eof() );
        EXPECT_EQ( stream.getLine(), "second" );
        stream.close();
        EXPECT_TRUE( stream.eof() );
        char byte;
        EXPECT_EQ( stream.read( &byte, 1 ), 0 );
    }
}
