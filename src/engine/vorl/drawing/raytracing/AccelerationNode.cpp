#include <vorl/drawing/raytracing/AccelerationNode.h>

namespace Vorl
{

static bool CanBeTraced( const Ogre::RenderOperation& geometry )
{
    const Ogre::VertexData* const vertices = geometry.vertexData;
    if ( geometry.operationType != Ogre::RenderOperation::OT_TRIANGLE_LIST || !vertices ||
         !vertices->vertexDeclaration || vertices->vertexCount == 0 )
        return false;
    const Ogre::VertexElement* const position =
        vertices->vertexDeclaration->findElementBySemantic( Ogre::VES_POSITION );
    return position && position->getOffset() == 0 &&
           ( position->getType() == Ogre::VET_FLOAT3 || position->getType() == Ogre::VET_FLOAT4 ) &&
           vertices->vertexBufferBinding->isBufferBound( position->getSource() );
}

void FitAccelerationStructure(
    Ogre::AccelerationStructurePtr& structure, const Ogre::RenderOperation& geometry )
{
    const Ogre::IndexData* const indices = geometry.useIndexes ? geometry.indexData : nullptr;
    Ogre::AccelerationStructureManager* const manager = Ogre::AccelerationStructureManager::getSingletonPtr();
    if ( !manager || !CanBeTraced( geometry ) )
        structure.reset();
    else if ( structure )
        structure->updateGeometry( *geometry.vertexData, indices );
    else
        structure = manager->createBottomLevel( *geometry.vertexData, indices );
}

} // namespace Vorl
