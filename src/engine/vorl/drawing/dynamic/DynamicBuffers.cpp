#include <vorl/drawing/dynamic/DynamicBuffers.h>

#include <contrib/ogre/render/RenderBackend.h>
#include <vorl/report/Report.h>

namespace Vorl
{

static std::span<std::uint8_t> Map( Ogre::HardwareBuffer* buffer, const char* failure )
{
    if ( !buffer )
        return {};
    void* const bytes = buffer->lock( Ogre::HardwareBuffer::HBL_DISCARD );
    if ( !bytes )
        VORL_ABORT( failure );
    return { static_cast<std::uint8_t*>( bytes ), buffer->getSizeInBytes() };
}

static void Unmap( DynamicBuffers::Set& set )
{
    if ( !set.mapped.vertices.empty() )
        set.vertices->unlock();
    if ( !set.mapped.indices.empty() )
        set.indices->unlock();
    set.mapped = {};
}

GeometryBytes GeometryBytes::Of( const SystemGeometry& geometry )
{
    using Bytes = std::span<std::uint8_t>;
    return { geometry.vertices ? geometry.vertices->GetBytes() : Bytes(),
        geometry.indices ? geometry.indices->GetBytes() : Bytes() };
}

void GeometryBytes::CopyTo( const GeometryBytes& other ) const
{
    std::ranges::copy( vertices, other.vertices.begin() );
    std::ranges::copy( indices, other.indices.begin() );
}

DynamicBuffers::DynamicBuffers(
    const Ogre::VertexDeclaration& declaration, const SystemGeometry& model, SyncType syncType )
    : m_declaration( declaration )
    , m_vertexSize( model.vertices->getVertexSize() )
    , m_vertexCount( model.vertices->getNumVertices() )
    , m_indexType( model.indices ? model.indices->getType() : Ogre::HardwareIndexBuffer::IT_16BIT )
    , m_indexCount( model.indices ? model.indices->getNumIndexes() : 0 )
    , m_syncType( syncType )
{
}

DynamicBuffers::~DynamicBuffers()
{
    std::ranges::for_each( m_sets, Unmap );
}

GeometryBytes DynamicBuffers::GetWritten() const
{
    const std::lock_guard lock( m_mutex );
    return m_written != cNoSet ? m_sets[m_written].mapped : GeometryBytes();
}

SystemGeometry DynamicBuffers::CopyWritten() const
{
    const std::lock_guard lock( m_mutex );
    return CopyLast();
}

SystemGeometry DynamicBuffers::CopyLast() const
{
    // What was handed over last is still mapped while the game has none.
    const int set = m_written != cNoSet ? m_written : m_handedOver;
    const GeometryBytes bytes = set != cNoSet ? m_sets[set].mapped : GeometryBytes::Of( m_kept );
    SystemGeometry copy;
    if ( !bytes.vertices.empty() )
        copy.vertices = MakeUnique<SystemMemoryVertexBuffer>(
            m_vertexSize, m_vertexCount, Ogre::HBU_DYNAMIC_DISCARDABLE, bytes.vertices.data() );
    if ( !bytes.indices.empty() )
        copy.indices = MakeUnique<SystemMemoryIndexBuffer>(
            m_indexType, m_indexCount, Ogre::HBU_DYNAMIC_DISCARDABLE, bytes.indices.data() );
    return copy;
}

int DynamicBuffers::HandOver( const SystemGeometry& held )
{
    const std::lock_guard lock( m_mutex );
    if ( m_written == cNoSet )
        return cNoSet;
    GeometryBytes::Of( held ).CopyTo( m_sets[m_written].mapped );
    m_handedOver = std::exchange( m_written, cNoSet );
    SupplyGame();
    return m_handedOver;
}

void DynamicBuffers::SupplyGame()
{
    if ( m_written != cNoSet || m_spare == cNoSet )
        return;
    m_written = std::exchange( m_spare, cNoSet );
    if ( m_handedOver != cNoSet )
        m_sets[m_handedOver].mapped.CopyTo( m_sets[m_written].mapped );
}

void DynamicBuffers::InitBuffers()
{
    Ogre::RenderBackend* const backend = Ogre::RenderBackend::getActive();
    if ( !backend )
        return;
    const std::lock_guard lock( m_mutex );
    Ogre::RenderBufferManager& buffers = backend->getBufferManager();
    for ( int index = 0; index < ( m_syncType == SYNC_EVERY_FRAME ? std::ssize( m_sets ) : 1 ); ++index )
    {
        Set made{ buffers.createVertexBuffer( m_vertexSize, m_vertexCount, Ogre::HBU_DYNAMIC_DISCARDABLE ) };
        if ( m_indexCount != 0 )
            made.indices =
                buffers.createIndexBuffer( m_indexType, m_indexCount, Ogre::HBU_DYNAMIC_DISCARDABLE );
        m_sets[index] = made;
        if ( index != m_drawn )
            MapAsSpare( index );
    }
}

void DynamicBuffers::MapAsSpare( int index )
{
    Set& set = m_sets[index];
    set.mapped = { Map( set.vertices.get(), "m_lockedVertexBuffers[ i ] != nullptr" ),
        Map( set.indices.get(), "m_lockedIndexBuffers[ i ] != nullptr" ) };
    m_spare = index;
    SupplyGame();
}

void DynamicBuffers::Show( int set )
{
    const std::lock_guard lock( m_mutex );
    if ( !m_sets[set].vertices ) // released on its way
        return;
    MapAsSpare( std::exchange( m_drawn, set ) );
    Unmap( m_sets[set] );
}

void DynamicBuffers::Release()
{
    const std::lock_guard lock( m_mutex );
    m_kept = CopyLast();
    std::ranges::for_each( m_sets, Unmap );
    m_sets = {};
    m_written = m_spare = m_handedOver = cNoSet;
}

} // namespace Vorl
