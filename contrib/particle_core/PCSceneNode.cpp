#include <contrib/particle_core/PCSceneNode.h>

#include <vorl/report/Report.h>

namespace ParticleCore
{

void PCSceneNode::_update( bool, bool )
{
    VORL_ASSERT( mChildrenToUpdate.empty() );
    mParentNotified = false;
    _updateFromParent();
    for ( Ogre::Node* child : mChildren )
        child->_update( true, true );
    mNeedChildUpdate = false;
    _updateBounds();
}

void PCSceneNode::needUpdate( bool )
{
    mNeedParentUpdate = mNeedChildUpdate = mCachedTransformOutOfDate = mParentNotified = true;
}

void PCSceneNode::removeAndDestroyChild( Ogre::Node* child )
{
    delete removeChild( child );
}

void PCSceneNode::removeAndDestroyAllChildren()
{
    while ( !mChildren.empty() )
        removeAndDestroyChild( mChildren.back() );
    needUpdate();
}

} // namespace ParticleCore
