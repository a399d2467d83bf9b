#include <vorl/graphics/Mesh.h>

#include <vorl/base/Lexical.h>

#include <OgreRenderOperation.h>
#include <OgreVertexIndexData.h>

namespace Vorl
{

Mesh::SubMesh::SubMesh( Mesh& parent )
    : m_nameHash( parent.GetName() + "_" + WriteValue( parent.GetSubMeshCount() ) )
    , m_indexData( MakeOgre<Ogre::IndexData>() )
    , m_vertexData( MakeOgre<Ogre::VertexData>() )
    , m_parent( &parent )
{
}

Mesh::SubMesh::SubMesh( SubMesh&& ) noexcept = default;
Mesh::SubMesh& Mesh::SubMesh::operator=( SubMesh&& ) noexcept = default;
Mesh::SubMesh::~SubMesh() = default;

void Mesh::SubMesh::SetIndexData( std::unique_ptr<Ogre::IndexData> data )
{
    m_indexData.reset( data.release() );
}

void Mesh::SubMesh::SetVertexData( std::unique_ptr<Ogre::VertexData> data )
{
    m_vertexData.reset( data.release() );
}

void GetSubMeshRenderOperation( const Mesh::SubMesh& subMesh, Ogre::RenderOperation& operation )
{
    operation.useIndexes = subMesh.m_indexData->indexCount != 0;
    operation.indexData = subMesh.m_indexData.get();
    operation.vertexData = subMesh.m_vertexData.get();
    operation.operationType = Ogre::RenderOperation::OT_TRIANGLE_LIST;
}

} // namespace Vorl
