#pragma once

#include <array>

#include <OgreHardwareBuffer.h>

#include <contrib/ogre/d3d12/D3D12Resource.h>

namespace Ogre
{

/// The memory behind a buffer of any kind, and the ways to read and change it that never disturb the drawing.
class D3D12BufferStorage
{
public:
    enum class Place
    {
        Card,          ///< reached by copies, which wait for what has been submitted
        CardUnordered, ///< the same, and shaders may write it
        Structure,     ///< of acceleration: only builds and rays reach it
        Mapped,        ///< written directly, after waiting for what has been submitted
        MappedTwice    ///< each lock for writing takes the other of two copies
    };

    /// `data`, if any, has `dataSize` bytes; the rest is zeros.
    D3D12BufferStorage( D3D12Gpu& gpu, Place place, std::size_t size, const char* name, const void* data,
        std::size_t dataSize );

    /// The copy that was written last.
    D3D12Resource& getResource() const { return *m_current.resource; }

    bool isMapped() const { return m_place >= Place::Mapped; }

    /// The contents stay unless they are discarded. HBL_NO_OVERWRITE stays with the present copy.
    void* lock( std::size_t offset, std::size_t length, HardwareBuffer::LockOptions options );
    void unlock();

    void write( std::size_t offset, std::size_t length, const void* source, bool discardWholeBuffer );

private:
    struct Copy
    {
        D3D12ResourcePtr resource;
        std::byte* bytes = nullptr;
    };

    Copy createMappedCopy( D3D12Gpu& gpu ) const;
    void takeOtherCopy( bool keepContents );
    bool isReachable() const;
    void download( std::size_t offset, std::size_t length, void* target );
    void upload( std::size_t offset, std::size_t length, const void* source );

    const Place m_place;
    const std::size_t m_size;
    const char* const m_name;
    Copy m_current;
    Copy m_other;

    /// What a lock of the card's memory hands out.
    Vorl::Vector<std::byte> m_lockedBytes;
    std::size_t m_lockedOffset = 0;
    bool m_lockedForWriting = false;
};

} // namespace Ogre
