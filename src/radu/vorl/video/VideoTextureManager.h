#pragma once

#include <OgreFrameListener.h>

#include <platform/video/VideoClipManager.h>
#include <vorl/video/VideoTextureSource.h>

namespace Vorl
{
class Vfs;
}

namespace Ogre
{

/// Shows videos as the first texture of materials, in texels of Y, U and V that their shaders turn into colours. It
/// listens to the library's frames while it lives: whoever draws fires them, or else the program's frame loop does.
///
///     const auto material = resources.Load<Material>( "intro" ); // only now is its file known
///     const auto clip = VideoTextureManager::getSingletonPtr()->createClip( "intro", false );
///     clip->play();
///     ...
///     VideoTextureManager::getSingletonPtr()->destroyClip( clip );
class VideoTextureManager final
    : public FrameListener
    , public Theora::VideoClipManager
{
public:
    using ClipPtr = std::shared_ptr<Theora::VideoClip>;

    /// What a material shows while it has no clip.
    static constexpr const char* cPlaceholderName = "black_1x1_video_#internal";

    /// The file system has to outlive it.
    VideoTextureManager( int threadCount, Vorl::Vfs* vfs );
    ~VideoTextureManager() override;

    /// Null while there is none.
    static VideoTextureManager* getSingletonPtr();

    /// A paused clip of a material's video, which is opened and shown from the next frame on. One that cannot be is
    /// reported then, and done unless it repeats. Any thread may call this and the following.
    ClipPtr createClip( const String& material, bool preload );

    /// Pauses it; it ends with the next frame, unless it has been told to play again.
    void destroyClip( ClipPtr clip );

    /// The width and height of a material's video, read from its file; nothing where it has none that can be played.
    std::optional<std::pair<int, int>> findVideoSize( const String& material );

    bool frameStarted( const FrameEvent& event ) override;

private:
    std::unique_ptr<Theora::VideoDataSource> openDataSource( const std::string& name, bool preload ) override;

    void destroyClips();
    void initClips();
    void init( const ClipPtr& clip );
    void upload( const ClipPtr& clip );

    /// Sees that the material of a clip shows a texture of that size.
    void provideTexture( const Theora::VideoClip& clip, std::uint32_t width, std::uint32_t height );
    /// Has a material that shows a clip show the placeholder, unless a further clip of it is left.
    void releaseClipTexture( const Theora::VideoClip& clip );
    void retireTexture( const String& material );

    /// Has a material show its video's texture, or the placeholder where it has nothing else. Needs OgreLock.
    void bindTexture( const String& material );

    Vorl::Vfs* const mVfs;

    std::mutex mRequestsMutex; ///< guards the two lists
    std::vector<ClipPtr> mPendingClips;
    std::vector<ClipPtr> mClipsToDestroy;

    // Of the frame's thread, which changes the last two under OgreLock.
    std::vector<ClipPtr> mClips;                                ///< room for a list of the active ones
    std::vector<std::pair<TexturePtr, int>> mTexturesToRelease; ///< with the frames that each still stays
    std::map<String, TexturePtr> mClipTextures;                 ///< by material
    TexturePtr mBlackTexture;

    VideoTextureSource mTextureSource; ///< last, as it calls back from the start
};

} // namespace Ogre
