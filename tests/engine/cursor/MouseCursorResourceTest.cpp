#include <vorl/cursor/MouseCursorResource.h>

#include <filesystem>
#include <fstream>

#include <OgreImage.h>
#include <gmock/gmock.h>
#include <platform/win32/Host.h>
#include <support/ReportRecorder.h>
#include <support/TemporaryFolder.h>

#include <vorl/application/ZizirApplication.h>
#include <vorl/input/InputContext.h>
#include <vorl/input/Mouse.h>
#include <vorl/resource/ResourceManager.h>
#include <vorl/vfs/DiskArchive.h>
#include <vorl/vfs/Vfs.h>

using namespace Vorl;

TEST( MouseCursorResource, GivesTheMouseItsImageUnlessThatIsBroken )
{
    struct Application final : ZizirApplication
    {
        using ZizirApplication::ZizirApplication;

        void Work() override
        {
            CreateAppWindow( "Cursors" );
            const TemporaryFolder folder;
            std::uint8_t pixels[] = { 1, 2, 3, 255, 4, 5, 6, 0 };
            Ogre::Image()
                .loadDynamicImage( pixels, 2, 1, 1, Ogre::PF_BYTE_RGBA )
                .save( folder / "sword.png" );
            std::filesystem::rename( folder / "sword.png", folder / "sword.cursor" );
            std::ofstream( folder / "broken.cursor" ) << "no image";

            ReportRecorder reports;
            Vfs vfs;
            vfs.AddAndWait( VfsMountRequest{ .mounts = { { "", MakeShared<DiskArchive>( folder / "" ) } } } );
            ResourceManager& resources = *ResourceManager::Instance();
            resources.Initialize( &vfs );
            EXPECT_TRUE( resources.Load<MouseCursorResource>( "sword.cursor" ) );
            InputContext::Instance()->GetMouse().SetCursorFromFile( "sword.cursor" );
            EXPECT_FALSE( resources.Load<MouseCursorResource>( "broken.cursor" ) );
            EXPECT_THAT(
                reports.TakeAssertions(), testing::ElementsAre( testing::HasSubstr( "broken.cursor" ) ) );
            resources.Shutdown();
        }

        void OnFrame( float ) override { RequestExit(); }
    };

    const TemporaryFolder home;
    setenv( "HOME", ( home / "" ).c_str(), true );
    RunApplication( MakeUnique<Application>( ApplicationDesc{ "Cursors" } ), {} );
    const Win32::HCURSOR cursor = Win32::GetHost().cursor;
    ASSERT_TRUE( cursor && cursor->image );
    EXPECT_THAT( cursor->image->pixels, testing::ElementsAre( 0x010203, 0 ) );
}
