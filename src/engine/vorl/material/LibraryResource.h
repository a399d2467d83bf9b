#pragma once

#include <OgreResourceManager.h>

#include <contrib/ogre/lock/OgreLock.h>
#include <vorl/ogre/OgreResourceGroup.h>

/// How the engine's resources keep theirs in the rendering library's managers. An edit gives a new one of the same name
/// while the old one is still in use.
namespace Vorl
{

/// Throws in a program that lacks the library or what a render system brings.
template<class Manager>
Manager& GetLibraryManager()
{
    if ( !Manager::getSingletonPtr() )
        throw std::runtime_error( "the rendering library has not been set up" );
    return Manager::getSingleton();
}

/// Makes a name free. Who holds the resource that had it can go on using that. Needs OgreLock.
inline void FreeLibraryName( Ogre::ResourceManager& manager, const Ogre::String& name )
{
    if ( const Ogre::ResourcePtr former = manager.getResourceByName( name, OgreResourceGroup::cName ) )
        manager.remove( former );
}

/// Gives a name back to the resource that had it before, which is still in use. Needs OgreLock.
inline void RestoreLibraryName( Ogre::ResourceManager& manager, Ogre::ResourcePtr former )
{
    struct Manager : Ogre::ResourceManager
    {
        static void Add( ResourceManager& manager, Ogre::ResourcePtr& resource )
        {
            ( manager.*&Manager::addImpl )( resource );
        }
    };

    FreeLibraryName( manager, former->getName() );
    Manager::Add( manager, former );
    // Or the manager would still have it when its group is gone.
    Ogre::ResourceGroupManager::getSingleton()._notifyResourceCreated( former );
}

/// Lets go of a resource, and takes it out of its manager if that is still there and has no newer one.
template<class Manager, class T>
void ReleaseLibraryResource( Ogre::SharedPtr<T>& resource )
{
    if ( !resource )
        return;
    const OgreLock lock;
    Manager* manager = Manager::getSingletonPtr();
    if ( manager && manager->getByHandle( resource->getHandle() ).get() == resource.get() )
        manager->remove( resource );
    resource.reset();
}

} // namespace Vorl
