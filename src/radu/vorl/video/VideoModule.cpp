#include <OgreRoot.h>

#include <vorl/application/ApplicationModule.h>
#include <vorl/vfs/Vfs.h>
#include <vorl/video/VideoTextureManager.h>

namespace Vorl
{

namespace
{

/// Lets an application with the rendering library play videos.
class VideoModule final : public ApplicationModule
{
public:
    VideoModule()
    {
        if ( Ogre::Root::getSingletonPtr() )
            m_videos.emplace( cDecodingThreads, GetVfs() );
    }

private:
    static constexpr int cDecodingThreads = 1;

    std::optional<Ogre::VideoTextureManager> m_videos;
};

const bool s_filed = FileApplicationModule(
    ApplicationPlace::Video, []() -> UniquePtr<ApplicationModule> { return MakeUnique<VideoModule>(); } );

} // namespace

} // namespace Vorl
