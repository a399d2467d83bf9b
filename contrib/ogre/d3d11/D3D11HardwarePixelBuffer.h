#pragma once

#include <contrib/ogre/d3d11/D3D11Image.h>

#include <OgreHardwarePixelBuffer.h>

namespace Ogre
{

/// One level of one face of a texture; that of an array has the slices as its depth. A dynamic level that is locked
/// whole to be discarded is mapped itself; every other lock works on a copy of its box in memory.
class D3D11HardwarePixelBuffer final
    : public HardwarePixelBuffer
    , D3D11DeviceChild
{
public:
    D3D11HardwarePixelBuffer( D3D11Device& device, const D3D11Image& image, std::uint32_t face,
        std::uint32_t level, const Box& extent, Usage usage );

    using HardwarePixelBuffer::blit;
    using HardwarePixelBuffer::blitFromMemory;
    using HardwarePixelBuffer::blitToMemory;

    // None of them scales.
    void blit( const HardwarePixelBufferSharedPtr& source, const Box& sourceBox, const Box& box ) override;
    void blitFromMemory( const PixelBox& source, const Box& box ) override;
    void blitToMemory( const Box& box, const PixelBox& destination ) override;

private:
    /// The part of a box that lies in one subresource.
    struct Piece
    {
        UINT subresource;
        D3D11_BOX box;
        Vorl::TextureLevelSize size;
    };

    PixelBox lockImpl( const Box& box, LockOptions options ) override;
    void unlockImpl() override;

    void releaseDeviceObjects() override { m_image = {}; }

    /// Throws for a box that is not inside.
    std::vector<Piece> split( const Box& box ) const;

    // Their bytes are packed.
    std::vector<std::uint8_t> allocate( const Box& box ) const;
    void read( const Box& box, std::uint8_t* bytes ) const;
    void read( const Piece& piece, std::uint8_t* bytes ) const;
    void write( const Box& box, const std::uint8_t* bytes ) const;
    void writeDynamic( const Piece& piece, const std::uint8_t* bytes ) const;

    D3D11_MAPPED_SUBRESOURCE map( ID3D11Resource* resource, UINT subresource, D3D11_MAP type ) const;
    void unmap( ID3D11Resource* resource, UINT subresource ) const;
    void generateMips() const;

    D3D11Image m_image;
    const std::uint32_t m_face;
    const std::uint32_t m_level;
    std::vector<std::uint8_t> m_lockedCopy; ///< empty while the level itself is mapped
    bool m_lockWrites = false;
};

} // namespace Ogre
