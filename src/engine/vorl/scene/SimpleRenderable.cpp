#include <vorl/scene/SimpleRenderable.h>

namespace Vorl
{

void SimpleRenderable::CreateRenderData(
    Ogre::VertexDeclaration* declaration, Ogre::VertexBufferBinding* binding )
{
    m_vertexData = MakeOgre<Ogre::VertexData>( declaration, binding );
    m_indexData = MakeOgre<Ogre::IndexData>();
}

void SimpleRenderable::GetRenderOperation( Ogre::RenderOperation& operation ) const
{
    operation.vertexData = m_vertexData.get();
    operation.operationType = m_operationType;
    operation.indexData = m_indexData.get();
    operation.useIndexes = m_indexData && m_indexData->indexCount != 0;
}

} // namespace Vorl
