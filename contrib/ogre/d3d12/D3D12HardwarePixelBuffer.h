#pragma once

#include <OgreHardwarePixelBuffer.h>

#include <contrib/ogre/d3d12/D3D12Texture.h>

namespace Ogre
{

/// One level of one face of a texture. It can be written, but neither locked nor read.
class D3D12HardwarePixelBuffer final : public HardwarePixelBuffer
{
public:
    D3D12HardwarePixelBuffer( const D3D12Texture& texture, const Box& extent, UINT subresource );

    /// For flat textures and cubes, without scaling. It comes after what has been submitted, and waits for no card. The
    /// whole first level of a manual texture takes the smaller ones along.
    void blitFromMemory( const PixelBox& source, const Box& destination ) override;
    void blitToMemory( const Box&, const PixelBox& ) override;

private:
    PixelBox lockImpl( const Box&, LockOptions ) override;

    void unlockImpl() override {}

    void write(
        D3D12Resource& texture, UINT subresource, const PixelBox& source, const Box& destination ) const;

    const std::weak_ptr<D3D12Resource> m_resource;
    const TextureType m_type;
    const UINT m_subresource;
    const UINT m_smallerLevels; ///< that come from this one
};

} // namespace Ogre
