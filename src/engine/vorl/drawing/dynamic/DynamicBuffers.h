#pragma once

#include <array>
#include <mutex>

#include <vorl/drawing/SyncType.h>
#include <vorl/drawing/dynamic/SystemMemoryBuffers.h>
#include <vorl/memory/UniquePtr.h>

namespace Vorl
{

/// Geometry in ordinary memory. Either may be null.
struct SystemGeometry
{
    UniquePtr<SystemMemoryVertexBuffer> vertices;
    UniquePtr<SystemMemoryIndexBuffer> indices;
};

/// Geometry wherever it lies.
struct GeometryBytes
{
    std::span<std::uint8_t> vertices;
    std::span<std::uint8_t> indices;

    static GeometryBytes Of( const SystemGeometry& geometry );

    /// The other has the same sizes.
    void CopyTo( const GeometryBytes& other ) const;
};

/// The card's buffers of one DynamicGeometryComponent, which it shares with its renderable.
///
/// With SYNC_ON_CHANGE there is one set, which changes are copied into. With SYNC_EVERY_FRAME there are three, which
/// rotate with the changes: one is drawn, one is on its way, and one is mapped for the game, with what it has written
/// so far. While two are on their way the world waits for the render side, so the game finds its set whenever it runs.
class DynamicBuffers
{
public:
    static constexpr int cNoSet = -1;

    struct Set
    {
        Ogre::HardwareVertexBufferSharedPtr vertices;
        Ogre::HardwareIndexBufferSharedPtr indices; ///< null without indices
        GeometryBytes mapped;
    };

    /// Of the sizes of that geometry, which has vertices.
    DynamicBuffers(
        const Ogre::VertexDeclaration& declaration, const SystemGeometry& model, SyncType syncType );
    ~DynamicBuffers();

    // The logic side

    /// Empty while the game has no set.
    GeometryBytes GetWritten() const;

    /// A copy of the same. It can be had at any time, also after Release.
    SystemGeometry CopyWritten() const;

    /// Sends the game's set on its way, after copying into it what the component holds. Answers which it is.
    int HandOver( const SystemGeometry& held );

    // The render side

    /// Makes the buffers, if there is a render system.
    void InitBuffers();
    void Release();

    /// Draws the set from now on, and maps the one that has been drawn.
    void Show( int set );

    /// Without buffers before InitBuffers.
    const Set& GetDrawn() const { return m_sets[m_drawn]; }

    Ogre::VertexDeclaration& GetDeclaration() { return m_declaration; }

private:
    /// CopyWritten for who holds the mutex.
    SystemGeometry CopyLast() const;
    void MapAsSpare( int set );
    /// Gives the game a spare set, if it has none and there is one.
    void SupplyGame();

    Ogre::VertexDeclaration m_declaration;
    const std::size_t m_vertexSize;
    const std::size_t m_vertexCount;
    const Ogre::HardwareIndexBuffer::IndexType m_indexType;
    const std::size_t m_indexCount;
    const SyncType m_syncType;

    mutable std::mutex m_mutex; ///< held for all changes to what follows
    std::array<Set, 3> m_sets;
    int m_drawn = 0;
    int m_written = cNoSet;
    int m_spare = cNoSet;
    int m_handedOver = cNoSet; ///< last
    SystemGeometry m_kept;     ///< what had been written when the buffers were released
};

} // namespace Vorl
