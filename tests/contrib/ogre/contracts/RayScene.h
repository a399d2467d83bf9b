#pragma once

#include <OgreMatrix4.h>

#include <support/RenderRig.h>
#include <vorl/base/StringHash.h>

/// One triangle that rays are traced through, into a texture.
class RayScene
{
public:
    static constexpr const char* cSource = R"(
        struct Payload { float shadow; };
        RWTexture2D<float4> result : register( u0 ); RaytracingAccelerationStructure scene : register( t0 );
        Texture2D cutout : register( t0, space1 ); SamplerState cutoutSampler : register( s0, space1 );
        ByteAddressBuffer indices : register( t1, space1 );
        [shader( "raygeneration" )] void raygeneration()
        {
            RayDesc ray; Payload payload = { 0 };
            TraceRay( scene, RAY_FLAG_NONE, 0xFF, 0, 1, 0, ray, payload );
            result[DispatchRaysIndex().xy] = payload.shadow;
        }
        [shader( "miss" )] void miss( inout Payload payload ) { payload.shadow = 1; }
        [shader( "anyhit" )] void anyhitAlphaTest( inout Payload payload, in BuiltInTriangleIntersectionAttributes hit )
        {
            if ( cutout.SampleLevel( cutoutSampler, hit.barycentrics, indices.Load( 0 ) ).a < 0.5 ) IgnoreHit();
        } )";

    explicit RayScene( RenderRig& rig )
        : m_state( rig.AddComputeState( cSource, Vorl::ProgramStage::RayTracing ) )
        , m_structures( rig.backend->getAccelerationStructureManager() )
        , m_top( m_structures.createTopLevel( 1 ) )
        , m_instances( rig.backend->getBufferManager().createUnorderedAccessBuffer(
              64, Ogre::HBU_DYNAMIC_DISCARDABLE ) )
        , m_table( rig.backend->getBufferManager().createUnorderedAccessBuffer(
              3 * cRecordSize, Ogre::HBU_DYNAMIC_DISCARDABLE ) )
    {
    }

    /// Once a frame. The bottom level is made anew each time, and let go of at once.
    void Trace( Ogre::RenderContext& context, const RenderRig::Triangle& triangle,
        const Ogre::TexturePtr& cutout, Ogre::DrawTarget* target )
    {
        const auto bottom = m_structures.createBottomLevel( triangle.vertexData, &triangle.indexData );
        context.buildBottomLevelAccelerationStructure(
            bottom.get(), triangle.vertexData, &triangle.indexData );
        bottom->writeInstanceDesc( Lock( *m_instances ).pData, 0, *bottom, Ogre::Affine3::IDENTITY, 0, 0xFF );
        context.buildTopLevelAccelerationStructure( m_top.get(), m_instances.get(), 0, 1 );

        const auto lock = Lock( *m_table );
        const auto begin = [&]( int record, const char* name )
        {
            std::byte* at = static_cast<std::byte*>( lock.pData ) + record * cRecordSize;
            return at + context.writeShaderIdentifier( at, m_state, Vorl::StringHash::CalcHash( name ) );
        };
        std::byte* at = begin( 0, "raygeneration" );
        at += context.writeRenderTargetTable( at, target );
        context.writeAccelerationStructureAddress( at, m_top.get() );
        begin( 1, "miss" );
        at = begin( 2, "hitgroupAlphaTest" );
        at += context.writeSamplerTable( at, m_state );
        at += context.writeTextureDescriptor( at, cutout );
        context.writeIndexBufferAddress( at, triangle.indexData.indexBuffer.get() );

        const auto getTable = [this]( std::uint64_t record ) {
            return Ogre::RayDispatchDesc::Table{
                m_table.get(), record * cRecordSize, cRecordSize, cRecordSize };
        };
        context.setPipelineState( m_state );
        context.dispatchRays( { getTable( 0 ), getTable( 1 ), getTable( 2 ), 4, 2 } );
    }

private:
    static constexpr std::size_t cRecordSize = 64;

    static Ogre::HardwareBufferLockGuard Lock( Ogre::HardwareBuffer& buffer )
    {
        return { &buffer, Ogre::HardwareBuffer::HBL_DISCARD };
    }

    const Ogre::PipelineState* m_state;
    Ogre::AccelerationStructureManager& m_structures;
    Ogre::AccelerationStructurePtr m_top;
    Ogre::HardwareUnorderedAccessBufferSharedPtr m_instances;
    Ogre::HardwareUnorderedAccessBufferSharedPtr m_table;
};
