#include <mesh_kiln/conversion/Conversion.h>

#include <filesystem>
#include <fstream>

#include <OgreAnimation.h>
#include <OgreAnimationTrack.h>
#include <OgreBone.h>
#include <OgreHardwareBuffer.h>
#include <OgreKeyFrame.h>
#include <OgreSubMesh.h>
#include <gmock/gmock.h>
#include <platform/fbx/Fbx.h>
#include <platform/physx/PxTriangleMesh.h>

#include "ConvertedModel.h"

using namespace Samples;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::ThrowsMessage;
using testing::UnorderedElementsAre;

class ConversionTest : public testing::Test
{
protected:
    /// Converts a scene as "model.fbx" and answers the names of the files that appeared.
    std::vector<std::string> Convert( const FbxScene& scene, MeshKiln::Options options = {} )
    {
        options.input = m_folder / "model.fbx";
        std::ofstream( options.input, std::ios::binary ) << scene.Write( FbxForm::Binary );
        std::vector<std::string> out;
        for ( const MeshKiln::WrittenFile& file : MeshKiln::Convert( options ) )
        {
            EXPECT_TRUE( std::filesystem::exists( file.path ) );
            out.push_back( std::filesystem::path( file.path ).filename() );
        }
        return out;
    }

    /// Around the vertices of the converted model at a moment of an animation.
    Ogre::AxisAlignedBox GetBounds( const char* animation, float seconds )
    {
        Ogre::AxisAlignedBox out;
        for ( const Ogre::Vector3& position : GetPositions( *LoadMesh( m_folder / "model.mesh" ),
                  *LoadSkeleton( m_folder / "model.skeleton" ), animation, seconds ) )
            out.merge( position );
        return out;
    }

    RenderingLibrary m_library;
    TemporaryFolder m_folder;
};

namespace
{

std::vector<std::string> GetBoneNames( const Ogre::Skeleton& skeleton )
{
    std::vector<std::string> out;
    for ( const Ogre::Bone* bone : skeleton.getBones() )
        out.push_back( bone->getName() );
    return out;
}

/// A box with edges of 2 that one bone moves.
void AddBoxOn( FbxScene& scene, FbxScene::Id bone, const FbxScene::Placement& placement = {} )
{
    const auto body = scene.AddNode( "body", 0, placement, "Mesh" );
    const auto shape = scene.AddGeometry( body, MakeBox( "body", { 2, 2, 2 } ) );
    scene.AddSkin( shape, body, { { bone, { 0, 1, 2, 3, 4, 5, 6, 7 }, std::vector<double>( 8, 1 ) } } );
}

/// Whether every triangle turns its front outwards, where its normals point too.
bool ShowsItsFront( const Ogre::Mesh& mesh )
{
    const std::vector<Ogre::Vector3> positions = GetPositions( mesh ), normals = GetNormals( mesh );
    const Ogre::SubMesh& subMesh = *mesh.getSubMesh( 0 );
    const Ogre::HardwareBufferLockGuard lock(
        subMesh.indexData->indexBuffer, Ogre::HardwareBuffer::HBL_READ_ONLY );
    const auto* indices = static_cast<const std::uint16_t*>( lock.pData );
    for ( std::size_t i = 0; i < subMesh.indexData->indexCount; i += 3 )
    {
        const Ogre::Vector3 &a = positions[indices[i]], &b = positions[indices[i + 1]],
                            &c = positions[indices[i + 2]];
        // The meshes of these tests lie around their middle.
        const Ogre::Vector3 out = a - mesh.getBounds().getCenter();
        if ( ( b - a ).crossProduct( c - a ).dotProduct( out ) <= 0 ||
             normals[indices[i]].dotProduct( out ) <= 0 )
            return false;
    }
    return true;
}

} // namespace

TEST_F( ConversionTest, SamplesBecomeModels )
{
    for ( const char* name : { "crate", "reed", "yard" } )
    {
        const std::string input = m_folder / name + ".fbx";
        std::filesystem::copy_file( SAMPLES + std::string( name ) + ".fbx", input );
        MeshKiln::Convert( { input } );
    }

    const struct
    {
        const char* file;
        std::size_t vertices, triangles;
        Ogre::AxisAlignedBox bounds;
    } meshes[] = {
        { "crate.mesh", 24, 12, { -50, 0, -50, 50, 100, 50 } },
        { "reed.mesh", 13 * 13, 12 * 12 * 2, { -5, 0, -5, 5, 120, 5 } },
        { "yard_ground.mesh", 25 * 25, 24 * 24 * 2, { -500, -20, -500, 500, 20, 500 } },
        { "yard_post.mesh", 17 * 2, 16 * 2, { 92, 0, 42, 108, 150, 58 } },
    };

    for ( const auto& expected : meshes )
    {
        const Ogre::MeshPtr mesh = LoadMesh( m_folder / expected.file );
        EXPECT_EQ( GetPositions( *mesh ).size(), expected.vertices ) << expected.file;
        std::size_t indices = 0;
        for ( const Ogre::SubMesh* subMesh : mesh->getSubMeshes() )
            indices += subMesh->indexData->indexCount;
        EXPECT_EQ( indices, expected.triangles * 3 ) << expected.file;
        EXPECT_TRUE( mesh->getBounds().getMinimum().positionEquals( expected.bounds.getMinimum(), 0.1f ) &&
                     mesh->getBounds().getMaximum().positionEquals( expected.bounds.getMaximum(), 0.1f ) )
            << expected.file << mesh->getBounds();
    }

    const Ogre::SkeletonPtr reed = LoadSkeleton( m_folder / "reed.skeleton" );
    EXPECT_THAT( GetBoneNames( *reed ), ElementsAre( "reed_0", "reed_1", "reed_2", "reed_3" ) );
    // The tip nods forwards by 60 degrees at the last joint.
    Ogre::Vector3 tip = Ogre::Vector3::ZERO;
    for ( const Ogre::Vector3& position :
        GetPositions( *LoadMesh( m_folder / "reed.mesh" ), *reed, "nod", 0.25f ) )
        tip.makeCeil( position );
    EXPECT_NEAR( tip.z, 30 * std::sin( M_PI / 3 ) + 5 * std::cos( M_PI / 3 ), 0.1 );
}

TEST_F( ConversionTest, PartsAttributesAndPlaceOfAMesh )
{
    FbxScene scene;
    const auto node =
        scene.AddNode( "crate", 0, { .translation = { 10, 20, 30 }, .scaling = { -2, 1, 1 } }, "Mesh" );
    FbxScene::Geometry box = MakeBox( "crate", { 2, 4, 6 } );
    box.materials = { 0, 0, 1, 1, 0, 0 };
    box.colours.assign( 96, 1 );
    scene.AddGeometry( node, box );
    scene.AddMaterial( node, "wood" );
    scene.AddMaterial( node, "iron" );

    EXPECT_THAT( Convert( scene ), ElementsAre( "model.mesh" ) );
    const Ogre::MeshPtr mesh = LoadMesh( m_folder / "model.mesh" );
    EXPECT_EQ( mesh->getBounds(), Ogre::AxisAlignedBox( 8, 18, 27, 12, 22, 33 ) );
    ASSERT_EQ( mesh->getNumSubMeshes(), 2u );
    EXPECT_EQ( mesh->getSubMesh( 0 )->getMaterialName(), "wood" );
    EXPECT_EQ( mesh->getSubMesh( 1 )->getMaterialName(), "iron" );
    EXPECT_EQ( mesh->getSubMesh( 0 )->vertexData->vertexCount, 16u );
    EXPECT_EQ( mesh->getSubMesh( 0 )->indexData->indexCount, 24u );
    const Ogre::VertexDeclaration& vertex = *mesh->getSubMesh( 0 )->vertexData->vertexDeclaration;
    for ( const auto semantic :
        { Ogre::VES_POSITION, Ogre::VES_NORMAL, Ogre::VES_DIFFUSE, Ogre::VES_TEXTURE_COORDINATES } )
    {
        const Ogre::VertexElement* element = vertex.findElementBySemantic( semantic );
        ASSERT_TRUE( element ) << semantic;
        EXPECT_LE( element->getType(), Ogre::VET_COLOUR_ABGR ) << "the engine knows no later ones";
    }
    EXPECT_TRUE( ShowsItsFront( *mesh ) ) << "although the node is mirrored";
}

TEST_F( ConversionTest, SeveralMeshesGetNamesOfTheirOwn )
{
    FbxScene scene;
    for ( const char* name : { "a/b", "a:b", "a_b_2", "wall", "Wall_COLLISION", "floorCollision" } )
        scene.AddGeometry( scene.AddNode( name, 0, {}, "Mesh" ), MakeBox( name, { 2, 2, 2 } ) );
    EXPECT_THAT(
        Convert( scene ), ElementsAre( "model_a_b.mesh", "model_a_b_3.mesh", "model_a_b_2.mesh",
                              "model_wall.mesh", "model_Wall_COLLISION.nxs", "model_floorCollision.nxs" ) );
    const std::string cooked = ReadWholeFile( m_folder / "model_floorCollision.nxs" );
    EXPECT_EQ( cooked[0], 'C' );
    const auto mesh = physx::createTriangleMesh( std::span( cooked ).subspan( 1 ) );
    ASSERT_TRUE( mesh );
    EXPECT_EQ( mesh->getVertices().size(), 8u );
    EXPECT_EQ( mesh->getTriangles().size(), 12u );

    EXPECT_THAT( Convert( scene, { .exportMesh = false } ),
        ElementsAre( "model_Wall_COLLISION.nxs", "model_floorCollision.nxs" ) );
    EXPECT_THAT( Convert( scene, { .exportCollisions = false } ), testing::SizeIs( 4 ) );
}

TEST_F( ConversionTest, LongNamesAreShortenedBetweenCharacters )
{
    std::string name;
    for ( int i = 0; i < 90; ++i )
        name += "石";
    FbxScene scene;
    for ( const char* end : { "a", "b" } )
        scene.AddGeometry( scene.AddNode( name + end, 0, {}, "Mesh" ), MakeBox( name, { 2, 2, 2 } ) );
    const std::vector<std::string> files = Convert( scene );
    ASSERT_EQ( files.size(), 2u );
    EXPECT_GT( files[0].size(), 200u );
    EXPECT_TRUE( ( "model_" + name ).starts_with( files[0].substr( 0, files[0].size() - 5 ) ) );
    EXPECT_EQ( ( files[0].size() - std::string( "model_.mesh" ).size() ) % 3, 0u ) << files[0];
    EXPECT_TRUE( files[1].ends_with( "石_2.mesh" ) ) << files[1];
}

TEST_F( ConversionTest, ZUpScenesStandUpright )
{
    FbxScene scene;
    scene.upAxis = 2;
    scene.AddGeometry( scene.AddNode( "tower", 0, {}, "Mesh" ), MakeBox( "tower", { 1, 2, 30 } ) );
    Convert( scene );
    const Ogre::MeshPtr mesh = LoadMesh( m_folder / "model.mesh" );
    EXPECT_EQ( mesh->getBounds().getSize(), Ogre::Vector3( 1, 30, 2 ) );
    EXPECT_TRUE( ShowsItsFront( *mesh ) );
}

TEST_F( ConversionTest, MirroredPartsAreLitFromOutsideHoweverSmall )
{
    for ( const double size : { 1., 0.01, 0.0001 } )
    {
        FbxScene scene;
        scene.AddGeometry( scene.AddNode( "ear", 0, { .scaling = { -size, size, size } }, "Mesh" ),
            MakeBox( "ear", { 2, 2, 2 } ) );
        Convert( scene );
        EXPECT_TRUE( ShowsItsFront( *LoadMesh( m_folder / "model.mesh" ) ) ) << size;
    }
}

TEST_F( ConversionTest, WhatIsPressedFlatIsStillLit )
{
    FbxScene scene;
    scene.AddGeometry(
        scene.AddNode( "leaf", 0, { .rotation = { 90, 0, 0 }, .scaling = { 3, 1, 0 } }, "Mesh" ),
        MakeBox( "leaf", { 2, 2, 2 } ) );
    Convert( scene );
    const Ogre::MeshPtr mesh = LoadMesh( m_folder / "model.mesh" );
    // The box has a side with its front up, and one with its front down.
    const std::vector<Ogre::Vector3> normals = GetNormals( *mesh );
    for ( const Ogre::Vector3& side : { Ogre::Vector3::UNIT_Y, Ogre::Vector3::NEGATIVE_UNIT_Y } )
        EXPECT_EQ( std::ranges::count_if( normals,
                       [&]( const Ogre::Vector3& normal ) { return normal.positionEquals( side, 1e-3f ); } ),
            4 )
            << side;
}

TEST_F( ConversionTest, WhatIsScaledToNothingStopsNobody )
{
    FbxScene scene;
    for ( const double size : { 0, 1 } )
        scene.AddGeometry( scene.AddNode( "box", 0, { .scaling = { size, size, size } }, "Mesh" ),
            MakeBox( "box", { 2, 2, 2 } ) );
    EXPECT_THAT( Convert( scene ), ElementsAre( "model_box.mesh", "model_box_2.mesh" ) );
    EXPECT_EQ( LoadMesh( m_folder / "model_box.mesh" )->getBounds().getSize(), Ogre::Vector3::ZERO );
}

TEST_F( ConversionTest, LargeMeshesHaveLargeIndices )
{
    for ( const auto& [count, type] : { std::pair( 254, Ogre::HardwareIndexBuffer::IT_16BIT ),
              std::pair( 256, Ogre::HardwareIndexBuffer::IT_32BIT ) } )
    {
        FbxScene scene;
        scene.AddGeometry( scene.AddNode( "ground", 0, {}, "Mesh" ), MakeGround( "ground", 10, count ) );
        Convert( scene );
        const Ogre::MeshPtr mesh = LoadMesh( m_folder / "model.mesh" );
        EXPECT_EQ( mesh->getSubMesh( 0 )->vertexData->vertexCount, ( count + 1u ) * ( count + 1 ) );
        EXPECT_EQ( mesh->getSubMesh( 0 )->indexData->indexBuffer->getType(), type );
    }
}

/// A rig as programs export it: under a scaled and turned group, with bones that have turns of their own, one
/// that was bound elsewhere than it stands, one that vanishes, and corners that no bone moves.
class SkinnedConversionTest : public ConversionTest
{
protected:
    SkinnedConversionTest()
    {
        const auto rig =
            m_scene.AddNode( "rig", 0, { .rotation = { -90, 0, 0 }, .scaling = { 100, 100, 100 } }, "Null" );
        m_hip = m_scene.AddNode(
            "hip", rig, { .translation = { 0, 0, 1 }, .rotation = { 10, 20, 30 } }, "LimbNode" );
        m_arm = m_scene.AddNode( "arm", m_hip,
            { .translation = { 0, 1, 0 },
                .more = { { "PreRotation", { 0, 0, 45 } }, { "RotationPivot", { 0.1, 0, 0 } } } },
            "LimbNode" );
        for ( int i = 0; i < 2; ++i )
            m_scene.AddNode( "end", m_arm, { .translation = { 1, 0, 0 } }, "LimbNode" );
        const auto tail =
            m_scene.AddNode( "tail", m_hip, { .more = { { "PreRotation", { 0, 90, 0 } } } }, "LimbNode" );
        m_body =
            m_scene.AddNode( "body", 0, { .translation = { 5, 0, 0 }, .rotation = { 0, 45, 0 } }, "Mesh" );
        const auto shape = m_scene.AddGeometry( m_body, MakeBox( "body", { 100, 200, 300 } ) );
        m_scene.AddSkin( shape, m_body,
            { { m_hip, { 0, 1, 2 }, { 1, 0.5, 0.25 } }, { m_arm, { 1, 2, 3 }, { 0.5, 0.5, 1 } },
                { tail, { 2, 4 }, { 0.25, 1 } } } );
        m_scene.AddAnimation( "rig|wave",
            { { m_hip, "Lcl Translation", { 1, 1.5, 2 }, { { 0, 0, 1 }, { 0, 1, 1 }, { 0, 0, 2 } } },
                { m_arm, "Lcl Rotation", { 1, 1.5, 2 }, { { 0, 0, 0 }, { 0, 80, 0 }, { 70, 0, 0 } } },
                { m_arm, "Lcl Scaling", { 1, 1.5, 2 }, { { 1, 1, 1 }, { 2, 2, 2 }, { 0, 0, 0 } } } } );
    }

    FbxScene m_scene;
    FbxScene::Id m_hip, m_arm, m_body;
};

TEST_F( SkinnedConversionTest, BonesAreThoseOfTheScene )
{
    EXPECT_THAT( Convert( m_scene ), UnorderedElementsAre( "model.mesh", "model.skeleton" ) );
    EXPECT_EQ( LoadMesh( m_folder / "model.mesh" )->getSkeletonName(), "model.skeleton" );
    const Ogre::SkeletonPtr skeleton = LoadSkeleton( m_folder / "model.skeleton" );
    // The body is among them, for the corners that no bone moves.
    EXPECT_THAT(
        GetBoneNames( *skeleton ), UnorderedElementsAre( "hip", "arm", "end", "end_2", "tail", "body" ) );
    EXPECT_EQ( skeleton->getBone( "end_2" )->getParent(), skeleton->getBone( "arm" ) );
    EXPECT_FALSE( skeleton->getBone( "hip" )->getParent() );
    EXPECT_EQ( ReadWholeFile( m_folder / "model.skeleton" ).substr( 2, 18 ), "[Serializer_v1.10]" );

    Convert( m_scene, { .removeIdleBones = true } );
    EXPECT_THAT( GetBoneNames( *LoadSkeleton( m_folder / "model.skeleton" ) ),
        UnorderedElementsAre( "hip", "arm", "tail", "body" ) );
}

TEST_F( SkinnedConversionTest, AnimationsMoveVerticesAsInTheScene )
{
    Convert( m_scene );
    const Ogre::MeshPtr mesh = LoadMesh( m_folder / "model.mesh" );
    const Ogre::SkeletonPtr skeleton = LoadSkeleton( m_folder / "model.skeleton" );
    ASSERT_EQ( skeleton->getNumAnimations(), 1u );
    EXPECT_EQ( skeleton->getAnimation( 0 )->getName(), "wave" );

    // The scene's own rule: each bone carries what it was bound to.
    const Fbx::Scene scene = Fbx::Import( m_scene.Write( FbxForm::Binary ) );
    for ( const double seconds : { 1.0, 1.5, 2.0 } )
    {
        std::vector<Ogre::Affine3> places;
        for ( std::uint32_t i = 0; i < scene.nodes.size(); ++i )
        {
            Ogre::Affine3 place( scene.nodes[i].placement.data() );
            for ( const Fbx::Track& track : scene.animations[0].tracks )
                for ( std::size_t key = 0; track.node == i && key < track.seconds.size(); ++key )
                    if ( std::abs( track.seconds[key] - seconds ) < 1e-6 )
                    {
                        const auto& [p, r, s] = track.poses[key];
                        place.makeTransform( Ogre::Vector3( p.data() ), Ogre::Vector3( s.data() ),
                            Ogre::Quaternion( r[0], r[1], r[2], r[3] ) );
                    }
            places.push_back( scene.nodes[i].parent ? places[*scene.nodes[i].parent] * place : place );
        }
        const Fbx::Mesh& source = scene.meshes[0];
        const std::vector<Ogre::Vector3> moved = GetPositions( *mesh, *skeleton, "wave", float( seconds ) );
        ASSERT_EQ( moved.size(), source.positions.size() );
        for ( std::size_t i = 0; i < moved.size(); ++i )
        {
            const Ogre::Vector3 still( source.positions[i].data() );
            Ogre::Vector3 expected = Ogre::Vector3::ZERO;
            for ( const Fbx::Influence& influence : source.influences[i] )
                for ( const Fbx::Mesh::Binding& binding : source.bindings )
                    if ( binding.node == influence.node )
                        expected += places[binding.node] * Ogre::Affine3( binding.placement.data() ) * still *
                                    influence.weight;
            if ( source.influences[i][0].weight == 0 )
                expected = places.back() * still;
            EXPECT_LT( moved[i].distance( expected ), 0.05 ) << "vertex " << i << " at " << seconds;
        }
    }
}

TEST_F( ConversionTest, JointsTurnAboutTheirOwnAxes )
{
    const struct
    {
        std::vector<std::pair<std::string, Samples::Vector>> more;
        Ogre::Vector3 start, end;
    } cases[] = {
        { {}, { 1, 3, 1 }, { 1, 1, 1 } },
        { { { "PreRotation", { 0, 0, 90 } } }, { -1, 3, 1 }, { 1, 3, 1 } },
        { { { "PreRotation", { 0, 0, 90 } }, { "PostRotation", { 0, 0, 90 } } }, { 1, 3, 1 }, { 1, 3, -1 } },
        { { { "PreRotation", { 0, 0, 90 } }, { "RotationPivot", { 0, 1, 0 } } }, { 0, 4, 1 }, { 1, 4, 0 } },
    };

    for ( const auto& [more, start, end] : cases )
    {
        FbxScene scene;
        const auto joint =
            scene.AddNode( "joint", 0, { .translation = { 0, 2, 0 }, .more = more }, "LimbNode" );
        AddBoxOn( scene, joint, { .more = { { "GeometricTranslation", { 0, 2, 0 } } } } );
        scene.AddAnimation( "turn", { { joint, "Lcl Rotation", { 0, 1 }, { { 0, 0, 0 }, { 90, 0, 0 } } } } );
        Convert( scene );
        const Ogre::MeshPtr mesh = LoadMesh( m_folder / "model.mesh" );
        const Ogre::SkeletonPtr skeleton = LoadSkeleton( m_folder / "model.skeleton" );
        const std::vector<Ogre::Vector3> still = GetPositions( *mesh );
        const auto corner =
            std::size_t( std::ranges::find( still, Ogre::Vector3( 1, 3, 1 ) ) - still.begin() );
        for ( const auto& [seconds, expected] : { std::pair( 0.f, start ), { 1.f, end } } )
            EXPECT_LT(
                GetPositions( *mesh, *skeleton, "turn", seconds ).at( corner ).distance( expected ), 1e-3 )
                << more.size() << " at " << seconds;
    }
}

TEST_F( ConversionTest, JointsThatHoldNoSkinWereBoundWithTheOneAbove )
{
    FbxScene scene;
    // Bound without its pre-rotation, and so in another pose than the scene shows.
    const auto hand = scene.AddNode(
        "hand", 0, { .translation = { 0, 10, 0 }, .more = { { "PreRotation", { 0, 0, 90 } } } }, "LimbNode" );
    AddBoxOn( scene, hand, { .translation = { 0, 10, 0 } } );
    const auto weapon = scene.AddNode( "weapon", hand, { .translation = { 5, 0, 0 } }, "LimbNode" );
    scene.AddNode( "tip", weapon, { .translation = { 0, 0, 3 } }, "LimbNode" );
    scene.AddAnimation( "mirrored", { { hand, "Lcl Scaling", { 0 }, { { -1, 1, 1 } } } } );
    Convert( scene );

    const Ogre::SkeletonPtr skeleton = LoadSkeleton( m_folder / "model.skeleton" );
    const Ogre::Vector3 tip( 5, 10, 3 );
    EXPECT_LT( skeleton->getBone( "tip" )->_getDerivedPosition().distance( tip ), 1e-3 );
    // What is held there goes with the hand.
    skeleton->reset( true );
    skeleton->getAnimation( "mirrored" )->apply( skeleton.get(), 0 );
    std::vector<Ogre::Affine3> bones( skeleton->getNumBones() );
    skeleton->_getBoneMatrices( bones.data() );
    for ( const Ogre::Bone* bone : skeleton->getBones() )
        EXPECT_LT(
            ( bones[bone->getHandle()] * ( tip + Ogre::Vector3( 0, 1, 0 ) ) ).distance( { -1, 5, 3 } ), 1e-3 )
            << bone->getName();
}

TEST_F( ConversionTest, BonesAreScaledWithTheOneAboveAsTheSceneSays )
{
    const struct
    {
        std::int32_t inheritType;
        Samples::Vector start, end;
        Ogre::Vector3 size;
    } cases[] = {
        { 0, { 1, 1, 1 }, { 1, 3, 1 }, { 6, 2, 2 } },
        { 1, { 1, 1, 1 }, { 1, 3, 1 }, { 2, 6, 2 } },
        { 2, { 1, 1, 1 }, { 1, 3, 1 }, { 2, 2, 2 } },
        { 2, { 1, 1, 1 }, { 3, 3, 3 }, { 2, 2, 2 } },
        { 1, { 1, 2, 1 }, { 1, 6, 1 }, { 2, 6, 2 } },
    };

    for ( const auto& [inheritType, start, end, size] : cases )
    {
        FbxScene scene;
        const auto spine = scene.AddNode( "spine", 0, { .scaling = start }, "LimbNode" );
        const auto head = scene.AddNode( "head", spine,
            { .translation = { 0, 10, 0 }, .rotation = { 0, 0, 90 }, .inheritType = inheritType },
            "LimbNode" );
        AddBoxOn( scene, head, { .translation = { 0, 10 * start[1], 0 } } );
        scene.AddAnimation( "grow", { { spine, "Lcl Scaling", { 0, 1 }, { start, end } } } );
        Convert( scene );
        const Ogre::AxisAlignedBox box = GetBounds( "grow", 1 );
        EXPECT_LT( box.getCenter().distance( Ogre::Vector3( 0, 10 * float( end[1] ), 0 ) ), 1e-3 )
            << inheritType << " " << box;
        EXPECT_LT( box.getSize().distance( size ), 1e-3 ) << inheritType << " " << box;
    }
}

TEST_F( ConversionTest, JointsSwingRoundTheirPivots )
{
    FbxScene scene;
    const auto joint =
        scene.AddNode( "joint", 0, { .more = { { "RotationPivot", { 0, 10, 0 } } } }, "LimbNode" );
    AddBoxOn( scene, joint );
    scene.AddAnimation( "swing", { { joint, "Lcl Rotation", { 0, 1 }, { { 0, 0, -90 }, { 0, 0, 90 } } } } );
    Convert( scene );
    for ( const float seconds : { 0.f, 0.25f, 0.4f, 0.5f, 0.9f } )
        EXPECT_NEAR( GetBounds( "swing", seconds ).getCenter().distance( { 0, 10, 0 } ), 10, 0.05 )
            << "at " << seconds;
}

TEST_F( ConversionTest, JointsWithPivotsMoveInEveryAnimation )
{
    FbxScene scene;
    const auto joint =
        scene.AddNode( "joint", 0, { .more = { { "ScalingPivot", { 1, 0, 0 } } } }, "LimbNode" );
    AddBoxOn( scene, joint );
    scene.AddAnimation( "grow", { { joint, "Lcl Scaling", { 0, 1 }, { { 1, 1, 1 }, { 3, 3, 3 } } },
                                    { joint, "Lcl Translation", { 0, 1 }, { { 0, 0, 0 }, { 0, 5, 0 } } } } );
    scene.AddAnimation( "turn", { { joint, "Lcl Rotation", { 0, 1 }, { { 0, 0, 0 }, { 0, 0, 90 } } } } );
    Convert( scene );
    const Ogre::AxisAlignedBox box = GetBounds( "grow", 1 );
    EXPECT_LT( box.getCenter().distance( Ogre::Vector3( -2, 5, 0 ) ), 1e-3 ) << box;
    EXPECT_LT( box.getSize().distance( Ogre::Vector3( 6, 6, 6 ) ), 1e-3 ) << box;
}

TEST_F( ConversionTest, AnimationsLastAsLongAsInTheScene )
{
    FbxScene scene;
    const auto body = scene.AddNode( "body", 0, {}, "Mesh" );
    const auto shape = scene.AddGeometry( body, MakeBox( "body", { 2, 2, 2 } ) );
    const auto brief = scene.AddNode( "brief", 0, {}, "LimbNode" ),
               slow = scene.AddNode( "slow", 0, {}, "LimbNode" );
    scene.AddSkin( shape, body, { { brief, { 0, 1, 2, 3 }, { 1, 1, 1, 1 } }, { slow, { 4 }, { 1 } } } );
    scene.AddAnimation( "lift", { { brief, "Lcl Translation", { 1, 2 }, { { 0, 10, 0 }, { 0, 20, 0 } } },
                                    { slow, "Lcl Translation", { 1, 4 }, { { 0, 0, 0 }, { 0, 5, 0 } } } } );
    Convert( scene );
    EXPECT_FLOAT_EQ( LoadSkeleton( m_folder / "model.skeleton" )->getAnimation( 0 )->getLength(), 4 );
    for ( const auto& [seconds, height] : { std::pair( 0.f, 10 ), { 1.5f, 15 }, { 3.f, 20 }, { 4.f, 20 } } )
        EXPECT_NEAR( GetBounds( "lift", seconds ).getMaximum().y, height + 1, 1e-3 ) << "at " << seconds;
}

TEST_F( ConversionTest, PosesAreHeldUntilTheNextKey )
{
    FbxScene scene;
    const auto joint = scene.AddNode( "joint", 0, {}, "LimbNode" );
    AddBoxOn( scene, joint );
    scene.AddAnimation( "jump",
        { { joint, "Lcl Translation", { 0, 0.5, 1 }, { { 0, 0, 0 }, { 0, 30, 0 }, { 0, 10, 0 } }, { 2 } },
            { joint, "Lcl Rotation", { 0, 1 }, { { 0, 0, 0 }, { 0, 180, 0 } }, { 2 } } } );
    Convert( scene );
    for ( const auto& [seconds, height] :
        { std::pair( 0.3f, 0.f ), { 0.499f, 0.f }, { 0.5f, 30.f }, { 0.999f, 30.f } } )
        EXPECT_LT( GetBounds( "jump", seconds ).getCenter().distance( { 0, height, 0 } ) +
                       std::abs( GetBounds( "jump", seconds ).getSize().x - 2 ),
            1e-3 )
            << "at " << seconds;
}

TEST_F( ConversionTest, EvenTurnsStayEven )
{
    FbxScene scene;
    const auto fan = scene.AddNode( "fan", 0, {}, "LimbNode" );
    AddBoxOn( scene, fan, { .translation = { 10, 0, 0 } } );
    scene.AddAnimation( "turn", { { fan, "Lcl Rotation", { 0, 4 }, { { 0, 0, 0 }, { 0, 0, 360 } } } } );
    Convert( scene );
    const Ogre::SkeletonPtr skeleton = LoadSkeleton( m_folder / "model.skeleton" );
    Ogre::Animation& turn = *skeleton->getAnimation( "turn" );
    // As the engine plays it.
    turn.setRotationInterpolationMode( Ogre::Animation::RIM_LINEAR );
    for ( float seconds = 0; seconds <= 4; seconds += 0.125f )
    {
        Ogre::TransformKeyFrame frame( nullptr, 0 );
        turn.getNodeTrack( 0 )->getInterpolatedKeyFrame( seconds, &frame );
        const Ogre::Quaternion expected( Ogre::Degree( 90 * seconds ), Ogre::Vector3::UNIT_Z );
        EXPECT_TRUE( frame.getRotation().equals( expected, Ogre::Radian( 0.02f ) ) )
            << frame.getRotation() << " at " << seconds;
    }
}

TEST_F( ConversionTest, EachCharacterHasItsOwnAnimations )
{
    FbxScene scene;
    std::map<std::string, std::int64_t> joints;
    for ( const std::string name : { "hero", "cat" } )
    {
        const auto joint = joints[name] = scene.AddNode( name + "_hip", 0, {}, "LimbNode" );
        const auto body = scene.AddNode( name, 0, {}, "Mesh" );
        scene.AddSkin(
            scene.AddGeometry( body, MakeBox( name, { 2, 2, 2 } ) ), body, { { joint, { 0 }, { 1 } } } );
    }
    for ( const auto& [name, joint] : joints )
    {
        scene.AddAnimation( name + "|run|BaseLayer",
            { { joint, "Lcl Translation", { 0, 1 }, { { 0, 0, 0 }, { 0, 1, 0 } } } } );
        // As some programs write it: the other one stands still meanwhile.
        const auto other = joints[name == "cat" ? "hero" : "cat"];
        scene.AddAnimation(
            name + "|walk", { { joint, "Lcl Translation", { 0, 1 }, { { 0, 0, 0 }, { 0, 1, 0 } } },
                                { other, "Lcl Translation", { 0, 1 }, { { 0, 0, 0 }, { 0, 0, 0 } } } } );
    }
    Convert( scene );
    for ( const char* file : { "model_hero.skeleton", "model_cat.skeleton" } )
    {
        const Ogre::SkeletonPtr skeleton = LoadSkeleton( m_folder / file );
        EXPECT_EQ( skeleton->getNumAnimations(), 3u ) << file;
        EXPECT_TRUE( skeleton->hasAnimation( "run" ) ) << file;
        ASSERT_TRUE( skeleton->hasAnimation( "walk" ) ) << file;
        Ogre::TransformKeyFrame end( nullptr, 1 );
        skeleton->getAnimation( "walk" )->getNodeTrack( 0 )->getInterpolatedKeyFrame( 1.f, &end );
        EXPECT_GT( end.getTranslate().length(), 0.5f ) << file;
    }
}

TEST_F( ConversionTest, TooManyBonesAreAnErrorUnlessSomeAreIdle )
{
    FbxScene scene;
    const auto body = scene.AddNode( "body", 0, {}, "Mesh" );
    const auto shape = scene.AddGeometry( body, MakeGround( "body", 10, 20 ) );
    std::vector<FbxScene::Cluster> clusters;
    // Each bone hangs on a joint that holds no skin.
    const auto addBones = [&]( int count )
    {
        FbxScene::Id joint = 0;
        for ( int i = 0; i < count; ++i )
        {
            joint = scene.AddNode( "joint", 0, { .translation = { 0, 1, 0 } }, "LimbNode" );
            clusters.push_back( { scene.AddNode( "bone", joint, {}, "LimbNode" ), { i }, { 1 } } );
        }
        return joint;
    };
    const auto last = addBones( 200 );
    const FbxScene before = scene;
    scene.AddSkin( shape, body, clusters );
    scene.AddAnimation( "lift", { { last, "Lcl Translation", { 0, 1 }, { { 0, 1, 0 }, { 0, 31, 0 } } } } );
    EXPECT_THAT( [&] { Convert( scene ); },
        ThrowsMessage<std::runtime_error>(
            HasSubstr( "401 bones; at most 256 are possible. The switch removeBonesWithNoInfualnce" ) ) );

    Convert( scene, { .removeIdleBones = true } );
    EXPECT_EQ( LoadSkeleton( m_folder / "model.skeleton" )->getNumBones(), 201u );
    EXPECT_NEAR( GetBounds( "lift", 1 ).getMaximum().y, GetBounds( "lift", 0 ).getMaximum().y + 30, 2 );

    scene = before;
    addBones( 57 );
    scene.AddSkin( shape, body, clusters );
    EXPECT_THAT( [&] { Convert( scene, { .removeIdleBones = true } ); },
        ThrowsMessage<std::runtime_error>( HasSubstr( "258 bones; at most 256 are possible." ) ) );
}
