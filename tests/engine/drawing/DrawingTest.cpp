#include <engine/drawing/DrawingTest.h>

#include <support/Converter.h>
#include <vorl/material/Material.h>
#include <vorl/world/SkeletonComponent.h>

void FanData::Describe( TypeBuilder<FanData>& type )
{
    type.Base<CustomRenderableData>().Field( "size", &FanData::size );
    type.Field( "blades", &FanData::blades );
}

void FanGenerator::Describe( TypeBuilder<FanGenerator>& type )
{
    type.Base<CustomRenderableGeometryGenerator>().RestIsRunTime();
}

static const bool s_filed = FileTypes<FanData, FanGenerator>();

void FanGenerator::Generate( CustomRenderable& renderable, const CustomRenderableData* older,
    const CustomRenderableData* newer, float blend )
{
    ++s_runs;
    if ( layout.getElementCount() == 0 )
        layout.addElement( 0, 0, Ogre::VET_FLOAT3, Ogre::VES_POSITION );
    const auto &from = static_cast<const FanData&>( *older ), &to = static_cast<const FanData&>( *newer );
    for ( int blade = 0; blade < to.blades; ++blade )
    {
        CustomRenderableChild& child = renderable.AddChild( layout, 3, 3 );
        if ( to.size < 0 )
            throw std::runtime_error( "the fan is broken" );
        child.SetMaterial( ResourceManager::Instance()->Load<Material>( "plain" ) );
        std::ranges::fill(
            child.GetVertices<Vector3>(), Vector3( std::lerp( from.size, to.size, blend ) + blade ) );
        std::ranges::copy( std::array{ 2u, 1u, 0u }, child.GetIndices().begin() );
    }
}

void DrawingTest::WriteReed()
{
    const ConvertedScene reed = ConvertedSample( "reed.fbx" );
    for ( const char* file : { "reed.skeleton", "reed.mesh" } )
        Write( file, reed.Read( file ) );
}

Entity DrawingTest::AddReed( int bones )
{
    MeshComponent reed;
    reed.Unpack( { .material = "shaded", .mesh = "reed.mesh" } );
    const Entity ent = Spawn( std::move( reed ) );
    if ( bones == 0 )
        return ent;
    const Vector<Math::Transform> neutral( bones );
    SkeletonComponent skeleton(
        MakeShared<Skeleton>( BoneTable( Vector<Bone>( bones ) ), neutral, neutral ) );
    for ( int bone = 0; bone < bones; ++bone )
        skeleton.GetPose( SkeletonComponent::POSE_GRAPHICS )[bone].position = { 20, 0, float( bone ) };
    world->AddComponent( ent, std::move( skeleton ) );
    return ent;
}

DynamicGeometryComponent DrawingTest::MakeStrip( SyncType syncType, const char* material )
{
    Ogre::VertexDeclaration layout;
    layout.addElement( 0, 0, Ogre::VET_FLOAT3, Ogre::VES_POSITION );
    DynamicGeometryComponent strip;
    strip.Init( layout, Ogre::HardwareIndexBuffer::IT_16BIT, 4, 4, syncType );
    for ( std::uint16_t i = 0; i < 4; ++i )
    {
        strip.EditVertices<Vector3>()[i].x = i;
        strip.EditIndices<std::uint16_t>()[i] = 3 - i;
    }
    strip.EditRegions().push_back( { .vertexCount = 4,
        .indexCount = 4,
        .materialId = material,
        .operationType = Ogre::RenderOperation::OT_TRIANGLE_STRIP } );
    return strip;
}

CustomRenderableComponent DrawingTest::MakeFan( SyncType syncType )
{
    CustomRenderableComponent fan;
    fan.SetBuilder( MakeUnique<FanGenerator>(), syncType );
    fan.SetData( MakeUnique<FanData>() );
    return fan;
}

Works DrawingTest::Only( Works work, Gpu::Work::Kind kind )
{
    std::erase_if( work, [kind]( const Gpu::Work& one ) { return one.kind != kind; } );
    return work;
}

Floats DrawingTest::GetXs( const Gpu::Work& draw )
{
    Floats xs;
    for ( const Vector3& vertex : draw.vertexBuffers.at( 0 ).As<Vector3>() )
        xs.push_back( vertex.x );
    return xs;
}

float DrawingTest::GetWorldX( const Gpu::Work& draw, int matrix )
{
    return draw.Get( "Constants", Gpu::Stage::Vertex ).As<float>().at( 16 * matrix + 12 );
}

Floats DrawingTest::GetWorldXs( const Works& draws )
{
    Floats xs;
    for ( const Gpu::Work& draw : draws )
        xs.push_back( GetWorldX( draw ) );
    return xs;
}
