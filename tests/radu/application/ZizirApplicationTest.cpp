#include <functional>
#include <thread>

#include <OgreCodec.h>
#include <OgreDataStream.h>
#include <OgreHardwareBufferManager.h>
#include <OgreImage.h>
#include <OgreLogManager.h>
#include <OgreMaterialManager.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <support/ReportRecorder.h>
#include <support/TemporaryFolder.h>

#include <vorl/application/ZizirApplication.h>

using namespace Vorl;

namespace
{

/// Does its work and ends.
void RunWithLibrary( std::function<void()> work )
{
    struct Program final : ZizirApplication
    {
        explicit Program( std::function<void()> work )
            : ZizirApplication( { "ZizirApplicationTest" } )
            , work( std::move( work ) )
        {
        }

        void Work() override
        {
            work();
            RequestExit();
        }

        std::function<void()> work;
    };

    const TemporaryFolder home;
    setenv( "HOME", ( home / "" ).c_str(), true );
    RunApplication( MakeUnique<Program>( std::move( work ) ), {} );
}

} // namespace

TEST( ZizirApplication, WorksWithBuffersAndMaterialsWithoutARenderSystem )
{
    ReportRecorder reports;
    for ( int run = 0; run < 2; ++run )
        RunWithLibrary(
            []
            {
                auto buffer = Ogre::HardwareBufferManager::getSingleton().createVertexBuffer(
                    12, 3, Ogre::HardwareBuffer::HBU_STATIC );
                EXPECT_EQ( buffer->getSizeInBytes(), 36u );
                EXPECT_TRUE( Ogre::MaterialManager::getSingleton().getDefaultSettings() );
                Ogre::LogManager::getSingleton().logMessage( "from the library" );
            } );
    EXPECT_THAT( reports.TakeLines(), testing::Contains( "from the library" ).Times( 2 ) );
}

TEST( ZizirApplication, ReadsItsFirstImagesOnSeveralThreads )
{
    // One red pixel.
    unsigned char png[] = {
        0x89,
        0x50,
        0x4E,
        0x47,
        0x0D,
        0x0A,
        0x1A,
        0x0A,
        0x00,
        0x00,
        0x00,
        0x0D,
        0x49,
        0x48,
        0x44,
        0x52,
        0x00,
        0x00,
        0x00,
        0x01,
        0x00,
        0x00,
        0x00,
        0x01,
        0x08,
        0x02,
        0x00,
        0x00,
        0x00,
        0x90,
        0x77,
        0x53,
        0xDE,
        0x00,
        0x00,
        0x00,
        0x0C,
        0x49,
        0x44,
        0x41,
        0x54,
        0x78,
        0x9C,
        0x63,
        0xF8,
        0xCF,
        0xC0,
        0x00,
        0x00,
        0x03,
        0x01,
        0x01,
        0x00,
        0xC9,
        0xFE,
        0x92,
        0xEF,
        0x00,
        0x00,
        0x00,
        0x00,
        0x49,
        0x45,
        0x4E,
        0x44,
        0xAE,
        0x42,
        0x60,
        0x82,
    };
    for ( const char* type : { "png", "" } )
        RunWithLibrary(
            [&]
            {
                EXPECT_TRUE(
                    Ogre::Codec::isCodecRegistered( "ppm" ) ); // a rare type needs no other one first
                std::vector<std::jthread> threads;
                for ( int i = 0; i < 4; ++i )
                    threads.emplace_back(
                        [&]
                        {
                            Ogre::Image image;
                            image.load(
                                std::make_shared<Ogre::MemoryDataStream>( png, sizeof( png ) ), type );
                            EXPECT_EQ( image.getColourAt( 0, 0, 0 ), Ogre::ColourValue::Red ) << type;
                        } );
            } );
}
