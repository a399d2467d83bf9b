#include <vorl/ogre/OgreResourceGroup.h>

#include <contrib/ogre/lock/OgreLock.h>
#include <vorl/ogre/VfsLocation.h>

#include <OgreArchiveFactory.h>
#include <OgreArchiveManager.h>
#include <OgreResourceGroupManager.h>

namespace Vorl
{

namespace
{
const Ogre::String cLocationName = "vfs";

/// Makes the locations of the present group. The library never lets go of a factory.
struct VfsLocationFactory final : Ogre::ArchiveFactory
{
    const Ogre::String& getType() const override
    {
        static const Ogre::String s_type = "Vfs";
        return s_type;
    }

    Ogre::Archive* createInstance( const Ogre::String& name, bool ) override
    {
        return new VfsLocation( name, getType(), vfs );
    }

    void destroyInstance( Ogre::Archive* location ) override { delete location; }

    Vfs* vfs = nullptr;
};

VfsLocationFactory& GetFactory()
{
    static VfsLocationFactory& s_factory = *new VfsLocationFactory;
    return s_factory;
}
} // namespace

/// Opens the group's files. The library by itself finds only those that it has seen when the group was made.
class OgreResourceGroup::LoadingListener final : public Ogre::ResourceLoadingListener
{
public:
    explicit LoadingListener( Vfs* vfs )
        : m_files( "", "", vfs )
    {
    }

    Ogre::DataStreamPtr resourceLoading(
        const Ogre::String& name, const Ogre::String& group, Ogre::Resource* ) override
    {
        return group == cName && m_files.exists( name ) ? m_files.open( name, true ) : nullptr;
    }

private:
    const VfsLocation m_files;
};

bool OgreResourceGroup::IsPossible()
{
    return Ogre::ResourceGroupManager::getSingletonPtr();
}

OgreResourceGroup::OgreResourceGroup( Vfs* vfs )
    : m_loadingListener( MakeUnique<LoadingListener>( vfs ) )
{
    const OgreLock lock;
    VfsLocationFactory& factory = GetFactory();
    factory.vfs = vfs;
    Ogre::ArchiveManager::getSingleton().addArchiveFactory( &factory );
    auto& groups = Ogre::ResourceGroupManager::getSingleton();
    groups.createResourceGroup( cName );
    groups.addResourceLocation( cLocationName, factory.getType(), cName, true );
    groups.setLoadingListener( m_loadingListener.get() );
}

OgreResourceGroup::~OgreResourceGroup()
{
    const OgreLock lock;
    auto* groups = Ogre::ResourceGroupManager::getSingletonPtr();
    if ( !groups )
        return;
    groups->setLoadingListener( nullptr );
    if ( groups->resourceGroupExists( cName ) )
    {
        groups->unloadResourceGroup( cName );
        groups->destroyResourceGroup( cName );
    }
    Ogre::ArchiveManager::getSingleton().unload( cLocationName );
}

} // namespace Vorl
