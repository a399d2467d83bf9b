#include <engine/scene/SceneTest.h>
#include <engine/world/SavedGame.h>

#include <OgreVertexIndexData.h>

#include <vorl/blueprint/EntityTemplate.h>
#include <vorl/blueprint/Spawning.h>
#include <vorl/graphics/MeshFile.h>
#include <vorl/material/Material.h>
#include <vorl/reflection/ContainerTypes.h>
#include <vorl/resource/ResourceManager.h>
#include <vorl/scene/LightComponent.h>
#include <vorl/scene/UserRenderableFlagIds.h>

using testing::ElementsAre;
using testing::HasSubstr;

struct Meshes : SceneTest
{
    const Entity camera = AddCamera();
};

static SharedPtr<Mesh> Read( std::string_view bytes )
{
    MemoryStream file;
    file.Write( bytes.data(), std::int64_t( bytes.size() ) );
    const SharedPtr<Mesh> mesh = Mesh::Create( "read" );
    ReadMeshFile( file, *mesh );
    return mesh;
}

TEST( MeshFile, OfTheConverterIsReadWholeOrNotAtAll )
{
    const std::string& bytes = GetReedFile();
    const SharedPtr<Mesh> reed = Read( bytes );
    ASSERT_EQ( reed->GetSubMeshCount(), 1u );
    const Mesh::SubMesh& part = reed->GetSubMesh( 0 );
    EXPECT_EQ( part.GetVertexData().vertexCount, 13u * 13 );
    EXPECT_EQ( part.GetIndexData().indexCount, 12u * 12 * 6 );
    EXPECT_TRUE( part.GetVertexData().vertexDeclaration->findElementBySemantic( Ogre::VES_BLEND_INDICES ) );
    EXPECT_GT( part.blendIndexToBoneIndex.size(), 1u );
    EXPECT_NEAR( reed->GetBounds().GetMax().y, 120, 0.1 );

    for ( std::size_t size = 0; size < bytes.size(); size += size < 100 ? 1 : 97 )
        EXPECT_THROW( Read( std::string_view( bytes ).substr( 0, size ) ), std::runtime_error ) << size;
}

TEST_F( Meshes, SlotsAndGroupsReachTheFrame )
{
    const Entity ent = AddBox( { 10, 0, 0 }, "tower.mesh" );
    GetMesh( ent ).SetMaterial( "moss" );
    GetMesh( ent ).SetSubMeshSlotMaterial( 0, "glow", "stone" );
    GetMesh( ent ).SetSubMeshSlotMaterial( 0, "glow", "glass" );
    GetMesh( ent ).SetSubMeshMaterial( 1, "stone" );
    Step();
    EXPECT_EQ( GetMaterials( ent ), ( Texts{ "moss", "glass", "stone", "moss" } ) );
    EXPECT_EQ( GetRecord( ent ).GetEntries()[0].renderQueueGroup, 50 );
    EXPECT_EQ( GetRecord( ent ).GetEntries()[1].renderQueueGroup, 70 );

    GetMesh( ent ).SetRenderGroup( 60 );
    Step();
    EXPECT_EQ( GetRecord( ent ).GetEntries()[1].renderQueueGroup, 60 );

    GetMesh( ent ) = MeshComponent( "box.mesh" );
    Step();
    EXPECT_EQ( GetMaterials( ent ), Texts{ "stone" } );
}

TEST_F( Meshes, WhatIsMissingGivesOneLineAndAStandIn )
{
    const Entity lost = AddBox( { 10, 0, 0 }, "lost.mesh" ), tower = AddBox( { 10, 0, 0 }, "tower.mesh" );
    GetMesh( tower ).SetSubMeshMaterial( 3, "moss" );
    GetMesh( tower ).SetMaterial( "gold" );
    Step();
    Step();
    EXPECT_EQ(
        reports.TakeAssertions(), ( Texts{ "Mesh lost.mesh is missing.", "Mesh tower.mesh has no sub-mesh 3.",
                                      "Error : Overriden Material is not exist! gold" } ) );
    EXPECT_EQ( GetMesh( lost ).GetMeshName(), IdString( "lost.mesh" ) );
    EXPECT_EQ( GetRecord( lost ).GetEntries()[0].subMesh->GetIndexData().indexCount, 36u );
    EXPECT_EQ( GetMaterials( tower ), ( Texts{ "error", "error", "error" } ) );

    AddMeshFile( "bare.mesh", MakeMeshFile( { "" } ) );
    GetMesh( lost ).SetMesh( "bare.mesh" );
    Step();
    EXPECT_EQ( GetMaterials( lost ), Texts{ "error" } );
    EXPECT_THAT( reports.TakeAssertions(), ElementsAre( HasSubstr( "There is no material declared" ) ) );
}

TEST_F( Meshes, OneWithoutAPlaceIsTold )
{
    const Entity ent = world.CreateEntity();
    world.AddComponent( ent, MeshComponent( "box.mesh" ) );
    world.NotifyEntitySpawned( ent );
    EXPECT_THAT( reports.TakeLines(), testing::Contains( HasSubstr( "no TransformComponent" ) ) );
}

TEST_F( Meshes, EditedFilesAreShownAndChosenMaterialsStay )
{
    const auto script = []( const std::string& group )
    { return "material paint {\nrender_group " + group + "\ntechnique {\npass {\n}\n}\n}\n"; };
    WriteData( "paint.material", script( "10" ) );
    AddMeshFile( "edited.mesh", MakeMeshFile( { "stone", "stone", "stone" } ) );
    ASSERT_TRUE( Eventually( []
        { return bool( ResourceManager::Instance()->FindResource( "paint", GetTypeHash<Material>() ) ); } ) );
    const Entity ent = AddBox( { 10, 0, 0 }, "edited.mesh" );
    GetMesh( ent ).SetSubMeshSlotMaterial( 0, "glow", "glass" );
    GetMesh( ent ).SetSubMeshMaterial( 1, "paint" );
    GetMesh( ent ).SetSubMeshMaterial( 2, "glass" );
    Step();
    const std::weak_ptr<Mesh> old = GetMesh( ent ).GetMesh();

    WriteData( "edited.mesh", MakeMeshFile( { "moss", "moss" } ) );
    EXPECT_TRUE( Eventually(
        [&] {
            return Step(), GetMaterials( ent ) == Texts{ "moss", "glass", "paint" };
        } ) );
    EXPECT_FALSE( old.expired() );
    WriteData( "paint.material", script( "20" ) );
    EXPECT_TRUE(
        Eventually( [&] { return Step(), GetRecord( ent ).GetEntries()[2].renderQueueGroup == 20; } ) );
    EXPECT_TRUE( Eventually( [&] { return Step(), old.expired(); } ) );
}

TEST_F( Meshes, WhatWasMissingIsShownWhenItsFileComes )
{
    const Entity ent = AddBox( { 10, 0, 0 }, "late.mesh" );
    GetMesh( ent ).SetMaterial( "late_paint" );
    Step();
    EXPECT_EQ( GetMaterials( ent ), Texts{ "error" } );
    EXPECT_EQ( reports.TakeAssertions().size(), 2u );
    WriteData( "late.material", "material late_paint {\ntechnique {\npass {\n}\n}\n}\n" );
    EXPECT_TRUE( Eventually( [&] { return Step(), GetMaterials( ent ) == Texts{ "late_paint" }; } ) );
    WriteData( "late.mesh", MakeMeshFile( { "stone", "stone" } ) );
    EXPECT_TRUE( Eventually(
        [&] {
            return Step(), GetMaterials( ent ) == Texts{ "late_paint", "late_paint" };
        } ) );
    EXPECT_EQ( GetRecord( ent ).GetEntries()[0].subMesh->GetIndexData().indexCount, 3u );
}

TEST_F( Meshes, TheyAreOrderedByTheMiddleOfTheirBounds )
{
    AddMeshFile( "reed.mesh", GetReedFile() );
    MeshComponent reed;
    reed.Unpack( { .material = "moss", .mesh = "reed.mesh" } );
    const Entity ent = Spawn( std::move( reed ), { 10, 0, 0 } );
    Step();
    EXPECT_NEAR( GetRecord( ent ).centre.y, 60, 1 );
    EXPECT_NEAR( GetRecord( ent ).centre.x, 10, 1 );
}

TEST_F( Meshes, WithBonesTooAMirroredThingIsAMirrorImage )
{
    using Math::Quaternion;
    const Math::Transform bound{ Quaternion::FromAxis( { 0, 0, 1 }, Math::Degree{ 50 } ), { 0, 1, 0 } };
    const Math::Transform bent{ Quaternion::FromAxis( { 0, 1, 0 }, Math::Degree{ 30 } ), { 1, 2, 3 } };
    const Entity ent = AddBox();
    GetPlace( ent ).scale = { -1, 1, 1 };
    world.AddComponent( ent,
        SkeletonComponent( MakeShared<Skeleton>( BoneTable( Vector<Bone>( 1 ) ), Vector<Math::Transform>( 1 ),
            Vector<Math::Transform>{ { bound.orientation.Conjugate(), -bound.position } } ) ) );
    GetBone( ent, 0 ) = Math::Transform::Combine( GetPlace( ent ), bent );
    Step();
    EXPECT_THAT( GetPosition( GetRecord( ent ).GetMatrices()[0] ),
        IsAt( GetPlace( ent ).TransformPoint( bent.TransformPoint( bound.InverseTransformPoint( {} ) ) ) ) );
}

TEST_F( Meshes, TemplatesPackAndUnpackDescriptions )
{
    const Entity first = AddBox( { 10, 0, 0 }, "tower.mesh" );
    GetMesh( first ).SetMaterial( "moss" );
    GetMesh( first ).SetSubMeshSlotMaterial( 2, "glow", "glass" );
    GetMesh( first ).SetCastShadows( false );
    EntityTemplate packed;
    PackEntity( world, first, packed );
    ASSERT_EQ( packed.FindComponent<MeshDesc>()->subMeshes.size(), 1u );

    const Entity second = SpawnFromTemplate( world, packed, { .position = { 20, 0, 0 } } );
    Step();
    EXPECT_EQ( GetMaterials( second ), ( Texts{ "moss", "moss", "moss", "glass" } ) );
    EXPECT_EQ( GetMesh( second ).GetFlags(), RF_VISIBLE );
}

TEST_F( Meshes, ALoadedWorldLooksAsTheSavedOneDid )
{
    const std::uint32_t flag = 1u << UserRenderableFlagIds::Instance().GetOrAddId( "saved_flag" );
    const Entity ent = AddBox( { 10, 0, 0 }, "tower.mesh" ), hidden = AddBox();
    Spawn( MeshComponent() );
    GetMesh( ent ).SetSubMeshSlotMaterial( 1, "second", "moss" );
    GetMesh( ent ).SetSubMeshSlotMaterial( 1, "first", "glass" );
    GetMesh( ent ).SetCustomParameter( "cGlow", std::array{ 0.5f } );
    GetMesh( ent ).SetUserFlags( flag );
    GetMesh( ent ).SetVisibilityMask( 4 );
    GetMesh( hidden ).SetVisible( false );
    world.GetComponent<CameraComponent>( camera )->cameraBit = 4;
    Spawn( LightComponent{ { .type = LightType::Spot, .range = 7 } } );

    for ( const bool isText : { true, false } )
    {
        SavedGame game{ isText };
        ASSERT_TRUE( game.Save( world ) );
        ASSERT_TRUE( game.Load( world ) );
        Step();
        ASSERT_EQ( frame->cameras.size(), 1u );
        EXPECT_EQ( frame->cameras[0].visible.size(), 2u );
        EXPECT_EQ( frame->cameras[0].lights.at( 0 ).range, 7 );
        EXPECT_EQ( GetMaterials( ent ), ( Texts{ "stone", "stone", "moss", "glass", "stone" } ) );
        EXPECT_EQ( GetNode( ent ).userFlags, flag );
        EXPECT_EQ( GetRecord( ent ).GetEntries()[0].FindParameter( "cGlow" )->GetFloats()[0], 0.5f );
        EXPECT_EQ( GetMesh( ent ).GetVisibilityMask(), 4u );
        EXPECT_EQ( scene->GetRenderables( RT_MESH ).size(), 3u );
    }
}

TEST_F( Meshes, CopiesAndReplacementsGetRenderablesOfTheirOwn )
{
    const Entity first = AddBox(), second = Spawn( GetMesh( first ), { 20, 0, 0 } );
    EXPECT_NE( GetMesh( first ).GetRenderable(), GetMesh( second ).GetRenderable() );

    EntityTemplate other;
    other.GetOrAddComponent<MeshComponent>()->SetMesh( "tower.mesh" );
    InstantiateTemplate( world, first, other );
    Step();
    Step();
    EXPECT_EQ( GetMaterials( first ).size(), 3u );
    EXPECT_EQ( scene->GetFunctionTable( RT_MESH )->GetRenderableCount(), 2u );
}
