#pragma once

#include <OgreSceneNode.h>

namespace ParticleCore
{

/// The node of a particle system. It needs no scene manager, tells no parent of its changes, and is brought up to
/// date, with all below it, whenever its owner asks. It owns its children, which are of its own class.
class PCSceneNode final : public Ogre::SceneNode
{
public:
    PCSceneNode()
        : SceneNode( nullptr )
    {
    }

    ~PCSceneNode() override { removeAndDestroyAllChildren(); }

    void _update( bool updateChildren, bool parentHasChanged ) override;
    void needUpdate( bool forceParentUpdate = false ) override;

    // In place of the library's, which ask the scene manager.
    void removeAndDestroyChild( Ogre::Node* child );
    void removeAndDestroyAllChildren();

private:
    Ogre::Node* createChildImpl() override { return new PCSceneNode(); }

    Ogre::Node* createChildImpl( const Ogre::String& ) override { return new PCSceneNode(); }
};

} // namespace ParticleCore
