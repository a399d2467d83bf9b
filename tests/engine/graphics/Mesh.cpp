#include <vorl/graphics/Mesh.h>

#include <OgreDefaultHardwareBufferManager.h>
#include <OgreRenderOperation.h>
#include <OgreVertexIndexData.h>
#include <gtest/gtest.h>

using namespace Vorl;

class MeshTest : public testing::Test
{
    Ogre::DefaultHardwareBufferManager m_buffers;
};

TEST_F( MeshTest, RecordsKeepTheirPlaceAndContentsWhenTheListGrows )
{
    const SharedPtr<Mesh> mesh = Mesh::Create( "rock" );
    EXPECT_STREQ( mesh->GetTypeName(), "Mesh" );
    EXPECT_EQ( mesh->GetTypeHash(), TypeHash( 0x07E055DC ) );
    EXPECT_TRUE( mesh->GetBounds().IsEmpty() );
    EXPECT_EQ( mesh->GetSubMeshCount(), 0u );

    EXPECT_EQ( mesh->AddSubMesh().GetMaterialName(), "error" );
    auto vertices = std::make_unique<Ogre::VertexData>();
    vertices->vertexCount = 7;
    const Ogre::VertexData* address = vertices.get();
    mesh->GetSubMesh( 0 ).SetVertexData( std::move( vertices ) );
    mesh->GetSubMesh( 0 ).SetMaterialName( "stone" );
    mesh->AddSubMesh();
    mesh->AddSubMesh();

    ASSERT_EQ( mesh->GetSubMeshCount(), 3u );
    EXPECT_EQ( mesh->GetSubMesh( 0 ).GetMaterialName(), "stone" );
    EXPECT_EQ( &mesh->GetSubMesh( 0 ).GetVertexData(), address );
    EXPECT_EQ( &mesh->GetSubMesh( 0 ).GetParent(), mesh.get() );
    EXPECT_EQ( mesh->GetSubMesh( 0 ).GetNameHash(), StringHash( "rock_0" ) );
    EXPECT_EQ( mesh->GetSubMesh( 2 ).GetNameHash(), StringHash( "rock_2" ) );
}

TEST_F( MeshTest, RenderOperationPointsToTheRecord )
{
    const SharedPtr<Mesh> mesh = Mesh::Create( "rock" );
    Mesh::SubMesh& subMesh = mesh->AddSubMesh();
    Ogre::RenderOperation operation;
    operation.numberOfInstances = 5;
    GetSubMeshRenderOperation( subMesh, operation );
    EXPECT_FALSE( operation.useIndexes );
    EXPECT_EQ( operation.indexData, &subMesh.GetIndexData() );
    EXPECT_EQ( operation.vertexData, &subMesh.GetVertexData() );
    EXPECT_EQ( operation.operationType, Ogre::RenderOperation::OT_TRIANGLE_LIST );
    EXPECT_EQ( operation.numberOfInstances, 5u );

    auto indices = std::make_unique<Ogre::IndexData>();
    indices->indexCount = 3;
    subMesh.SetIndexData( std::move( indices ) );
    GetSubMeshRenderOperation( subMesh, operation );
    EXPECT_TRUE( operation.useIndexes );
}
