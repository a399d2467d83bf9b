#pragma once

#include <contrib/ogre/texture/FileTexture.h>

namespace Vorl
{

/// A texture where there is no render system: each level of each face is a pixel buffer in ordinary memory.
class MemoryTexture final : public FileTexture
{
public:
    using FileTexture::FileTexture;

    ~MemoryTexture() override { Release(); }

private:
    void CreateResource( const TextureLevels* pixels ) override;

    void FreeResource() override {}

    Ogre::HardwarePixelBufferSharedPtr CreateSurface( std::uint32_t face, std::uint32_t level ) override;

    const TextureLevels* m_pixels = nullptr; ///< while the surfaces are made
};

} // namespace Vorl
