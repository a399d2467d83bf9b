#pragma once

#include <optional>

#include <contrib/ogre/texture/TextureLevels.h>

namespace Vorl
{

/// The library's texture, filled by the engine's own reader of texture files. It works out the layout, also of
/// manual textures, and keeps the pixel buffers; a derived class only says where the pixels live.
///
///     texture->SetLevels( ReadTextureFile( name, type, readFile ) ); // or it reads the file of its name itself
///     texture->load();
///
/// The most derived class calls Release in its destructor.
class FileTexture : public Ogre::Texture
{
public:
    using Ogre::Texture::Texture;

    /// What the next load, or createInternalResources, makes the texture of.
    void SetLevels( TextureLevels levels ) { m_levels = std::move( levels ); }

    /// Of the resource, while there is one.
    const TextureLayout& GetLayout() const { return m_layout; }

    bool HasResource() const { return mInternalResourcesCreated; }

    bool IsRenderTarget() const { return mUsage & Ogre::TU_RENDERTARGET; }

    /// Unloads it, and frees the resource of a manual one too.
    void Release();

    /// Throws for a face or a level that it does not have. The buffer of an array has all its slices as depth.
    const Ogre::HardwarePixelBufferSharedPtr& getBuffer(
        std::size_t face = 0, std::size_t level = 0 ) override;

protected:
    /// Makes the resource for GetLayout; with pixels, which are then all there, or without. Throws when it cannot.
    virtual void CreateResource( const TextureLevels* pixels ) = 0;
    virtual void FreeResource() = 0;
    /// Called for each face and level after CreateResource.
    virtual Ogre::HardwarePixelBufferSharedPtr CreateSurface( std::uint32_t face, std::uint32_t level ) = 0;

    /// How many levels a manual texture gets at most: down to 1 on the shorter side, or to 4 if it is compressed.
    virtual std::uint32_t GetMaxLevels( const TextureLayout& layout ) const;

    /// Of the pixel buffers of a level.
    Ogre::Box GetSurfaceExtent( std::uint32_t level ) const;

    /// Makes the layout the texture's own, in the library's members too.
    void SetLayout( const TextureLayout& layout );

    void prepareImpl() override;
    void unprepareImpl() override;
    void loadImpl() override;
    void createInternalResourcesImpl() override;
    void freeInternalResourcesImpl() override;
    std::size_t calculateSize() const override;

private:
    TextureLayout DescribeManual() const;

    TextureLayout m_layout;
    std::optional<TextureLevels> m_levels; ///< between reading and loading
};

} // namespace Vorl
