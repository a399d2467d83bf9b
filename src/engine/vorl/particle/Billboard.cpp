#include <vorl/particle/Billboard.h>

#include <bit>

#include <OgreRenderable.h>

#include <contrib/ogre/lock/OgreLock.h>
#include <contrib/particle_core/ParticleTechnique.h>
#include <vorl/drawing/GpuMemoryAllocator.h>
#include <vorl/particle/ParticleSubRenderable.h>
#include <vorl/reflection/TypeBuilder.h>

namespace Vorl
{

namespace
{

static_assert( sizeof( BillboardVertex ) == 32 );

constexpr Math::Vector2 cCorners[] = { { 0, 0 }, { 1, 0 }, { 0, 1 }, { 1, 1 } };
constexpr std::uint32_t cIndices[] = { 0, 2, 1, 1, 2, 3 };

/// What the quads of all billboards have in common. With one layout they are drawn one after the other without a
/// new pipeline state.
struct QuadFormat
{
    QuadFormat()
    {
        layout.addElement( 0, offsetof( BillboardVertex, centre ), Ogre::VET_FLOAT3, Ogre::VES_POSITION );
        layout.addElement( 0, offsetof( BillboardVertex, colour ), Ogre::VET_UBYTE4_NORM, Ogre::VES_DIFFUSE );
        layout.addElement(
            0, offsetof( BillboardVertex, uv ), Ogre::VET_FLOAT2, Ogre::VES_TEXTURE_COORDINATES, 0 );
        layout.addElement(
            0, offsetof( BillboardVertex, corner ), Ogre::VET_FLOAT2, Ogre::VES_TEXTURE_COORDINATES, 1 );
    }

    /// Enough for so many quads. Few need more than the first ones, which are made quickly.
    Ogre::HardwareIndexBufferSharedPtr GetIndices( std::size_t quadCount )
    {
        const OgreLock lock;
        if ( indices && indices->getNumIndexes() >= quadCount * std::size( cIndices ) )
            return indices;
        constexpr std::size_t cLeastQuads = 512;
        Vector<std::uint32_t> all(
            std::bit_ceil( std::max( quadCount, cLeastQuads ) ) * std::size( cIndices ) );
        for ( std::size_t i = 0; i < all.size(); ++i )
            all[i] = std::uint32_t(
                i / std::size( cIndices ) * std::size( cCorners ) + cIndices[i % std::size( cIndices )] );
        indices = Ogre::HardwareBufferManager::getSingleton().createIndexBuffer(
            Ogre::HardwareIndexBuffer::IT_32BIT, all.size(), Ogre::HBU_GPU_ONLY );
        indices->writeData( 0, indices->getSizeInBytes(), all.data() );
        return indices;
    }

    /// It goes with its last user, and so before the render system.
    static std::shared_ptr<QuadFormat> Get()
    {
        static std::weak_ptr<QuadFormat> s_shared;
        const OgreLock lock;
        std::shared_ptr<QuadFormat> format = s_shared.lock();
        if ( !format )
            s_shared = format = MakeOgre<QuadFormat>();
        return format;
    }

    Ogre::VertexDeclaration layout;
    Ogre::HardwareIndexBufferSharedPtr indices; ///< the largest so far
};

std::array<std::uint8_t, 4> ToBytes( const ParticleCore::Colour& colour )
{
    const auto toByte = []( float value )
    { return std::uint8_t( std::min( std::max( 0.0f, value ), 1.0f ) * 255 + 0.5f ); };
    return { toByte( colour.x ), toByte( colour.y ), toByte( colour.z ), toByte( colour.w ) };
}

const bool s_filed = FileTypes<Billboard>();

} // namespace

class Billboard::Quads final : public Ogre::Renderable
{
public:
    /// For no more than so many in a frame.
    explicit Quads( std::size_t quota ) { m_indices->indexBuffer = m_format->GetIndices( quota ); }

    /// Room for the vertices of so many quads in this frame, or null.
    BillboardVertex* Allocate( std::size_t count )
    {
        m_vertices->vertexCount = count * std::size( cCorners );
        m_indices->indexCount = count * std::size( cIndices );
        const auto piece = GetParticleBufferList().Allocate(
            m_vertices->vertexCount * sizeof( BillboardVertex ), sizeof( BillboardVertex ) );
        if ( !piece )
            return nullptr;
        if ( std::exchange( m_bound, piece.m_buffer ) != piece.m_buffer )
            m_binding->setBinding( 0, piece.Share() );
        m_vertices->vertexStart = piece.m_offset / sizeof( BillboardVertex );
        return reinterpret_cast<BillboardVertex*>( piece.m_address );
    }

    void getRenderOperation( Ogre::RenderOperation& operation ) override
    {
        operation.vertexData = m_vertices.get();
        operation.indexData = m_indices.get();
    }

    void getWorldTransforms( Ogre::Matrix4* matrix ) const override { *matrix = Ogre::Matrix4::IDENTITY; }

    // The library does not draw it.

    const Ogre::MaterialPtr& getMaterial() const override { return m_noMaterial; }

    const Ogre::LightList& getLights() const override { return m_noLights; }

    Ogre::Real getSquaredViewDepth( const Ogre::Camera* ) const override { return 0; }

private:
    const std::shared_ptr<QuadFormat> m_format = QuadFormat::Get();
    const OgrePtr<Ogre::VertexBufferBinding> m_binding = MakeOgre<Ogre::VertexBufferBinding>();
    const OgrePtr<Ogre::VertexData> m_vertices =
        MakeOgre<Ogre::VertexData>( &m_format->layout, m_binding.get() );
    const OgrePtr<Ogre::IndexData> m_indices = MakeOgre<Ogre::IndexData>();
    const Ogre::HardwareVertexBuffer* m_bound = nullptr;
    const Ogre::MaterialPtr m_noMaterial;
    const Ogre::LightList m_noLights;
};

Billboard::Billboard() = default;

Billboard::Billboard( const Billboard& other )
    : SelfAware( other )
{
}

Billboard::~Billboard() = default;

void Billboard::prepare( ParticleCore::ParticleTechnique& technique )
{
    m_quads = MakeUnique<Quads>( technique.visualParticleQuota );
}

void Billboard::tearDown( ParticleCore::ParticleTechnique& )
{
    m_quads.reset();
}

void Billboard::assignMaterial( UtfStringView name )
{
    AssignParticleMaterial( *m_quads, name );
}

void Billboard::queueForRendering(
    ParticleCore::RenderList& list, ParticleCore::ParticleTechnique& technique, bool )
{
    // The memory is not mapped where a scene runs without being drawn.
    const std::size_t count = technique.getPool().getVisualParticles().size();
    BillboardVertex* vertex =
        count != 0 && GetParticleBufferList().IsMapped() ? m_quads->Allocate( count ) : nullptr;
    if ( !vertex )
        return;
    technique.visitInDrawingOrder(
        [&, scale = Max( technique.getScale(), -technique.getScale() )](
            const ParticleCore::Particle& particle )
        {
            const Math::Vector3 size = particle.cold->dimensions * scale;
            const std::array colour = ToBytes( particle.hot->colour );
            for ( const Math::Vector2& uv : cCorners )
                *vertex++ = { particle.hot->position, colour, uv,
                    { ( uv.x - 0.5f ) * size.x, ( 0.5f - uv.y ) * size.y } };
        } );
    list.push_back( { m_quads.get(), renderQueueGroup } );
}

void Billboard::Describe( TypeBuilder<Billboard>& type )
{
    type.Base<ParticleRenderer>().RestIsRunTime();
}

} // namespace Vorl
