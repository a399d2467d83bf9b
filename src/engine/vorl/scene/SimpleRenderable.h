#pragma once

#include <OgreRenderOperation.h>

#include <contrib/ogre/lock/OgreLock.h>
#include <vorl/scene/Renderable.h>

namespace Vorl
{

/// A renderable that owns its geometry.
///
///     strip.CreateRenderData( declaration, binding );
///     strip.m_vertexData->vertexCount = 4;
class SimpleRenderable : public Renderable
{
public:
    /// New vertex data over the two, which stay the caller's, and new index data without indices.
    void CreateRenderData( Ogre::VertexDeclaration* declaration, Ogre::VertexBufferBinding* binding );

    void GetRenderOperation( Ogre::RenderOperation& operation ) const override;

    Ogre::AccelerationStructure* GetAccelerationStructure() const override { return m_accelerationStructure; }

    OgrePtr<Ogre::VertexData> m_vertexData;
    OgrePtr<Ogre::IndexData> m_indexData;
    Ogre::AccelerationStructure* m_accelerationStructure = nullptr; ///< not owned
    Ogre::RenderOperation::OperationType m_operationType = Ogre::RenderOperation::OT_TRIANGLE_LIST;
};

} // namespace Vorl
