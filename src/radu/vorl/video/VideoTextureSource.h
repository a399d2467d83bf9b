#pragma once

#include <functional>
#include <map>
#include <mutex>

#include <OgreExternalTextureSource.h>

namespace Ogre
{

/// Records which video each material names, while it lives as the library's external texture source "ogg_video":
///
///     texture_unit
///     {
///         texture_source ogg_video
///         {
///             filename videos/intro.ogv
///         }
///     }
class VideoTextureSource final : public ExternalTextureSource
{
public:
    static constexpr const char* cType = "ogg_video";

    /// `onDefined` hears of each material that names a video, under OgreLock; also of those that are there already.
    explicit VideoTextureSource( std::function<void( const String& material )> onDefined );
    ~VideoTextureSource() override;

    /// Empty for a material without a video. Any thread may ask.
    String getFile( const String& material ) const;
    StringVector getMaterials() const;

    bool initialise() override;

    void shutDown() override { mInitialised = false; }

    void createDefinedTexture( const String& material, const String& group ) override;

    /// Forgets the video of a material that names none any more.
    void destroyAdvancedTexture( const String& material, const String& group ) override;

private:
    const std::function<void( const String& )> mOnDefined;
    mutable std::mutex mMaterialFilesMutex;
    std::map<String, String> mMaterialFiles;
    bool mInitialised = false;
};

} // namespace Ogre
