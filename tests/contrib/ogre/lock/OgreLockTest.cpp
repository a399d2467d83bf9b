#include <contrib/ogre/lock/OgreLock.h>

#include <thread>
#include <vector>

#include <OgreDefaultHardwareBufferManager.h>
#include <OgreVertexIndexData.h>
#include <gtest/gtest.h>

using namespace Vorl;

TEST( OgreLock, LetsOneThreadAtATimeAtTheLibrary )
{
    const Ogre::DefaultHardwareBufferManager buffers;
    int count = 0;
    std::vector<std::jthread> threads;
    for ( int i = 0; i < 4; ++i )
        threads.emplace_back(
            [&]
            {
                for ( int round = 0; round < 2000; ++round )
                {
                    const OgrePtr<Ogre::VertexData> data = MakeOgre<Ogre::VertexData>();
                    const OgreLock lock;
                    const int before = count;
                    MakeOgre<Ogre::VertexData>(); // takes it again, and must not give it away
                    count = before + 1;
                }
            } );
    threads.clear();
    EXPECT_EQ( count, 8000 );
}
