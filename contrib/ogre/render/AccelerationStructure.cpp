#include <contrib/ogre/render/AccelerationStructure.h>

#include <OgreVertexIndexData.h>

#include <vorl/report/Report.h>

namespace Ogre
{

BottomLevelGeometry describeGeometry(
    AccelerationStructure* structure, const VertexData& vertexData, const IndexData* indexData )
{
    const VertexElement* position = vertexData.vertexDeclaration->findElementBySemantic( VES_POSITION );
    if ( !position || ( position->getType() != VET_FLOAT3 && position->getType() != VET_FLOAT4 ) )
        VORL_ABORT( "vertexElement->getType() == VET_FLOAT3 || vertexElement->getType() == VET_FLOAT4" );
    return { structure, vertexData.vertexBufferBinding->getBuffer( position->getSource() ).get(),
        position->getOffset(), vertexData.vertexDeclaration->getVertexSize( position->getSource() ),
        std::uint32_t( vertexData.vertexCount ), vertexData.vertexStart, indexData };
}

} // namespace Ogre
