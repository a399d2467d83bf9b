#include <contrib/ogre/texture/ResourceFile.h>

#include <contrib/ogre/lock/OgreLock.h>

#include <OgreResource.h>
#include <OgreResourceGroupManager.h>

namespace Vorl
{

std::optional<std::string> ReadResourceFile( const std::string& name, Ogre::Resource& resource )
{
    Ogre::DataStreamPtr stream;
    {
        const OgreLock lock;
        auto& groups = Ogre::ResourceGroupManager::getSingleton();
        // Without the resource, which the library would move to the group that has the file.
        stream = groups.openResource( name, resource.getGroup(), nullptr, false );
        for ( const Ogre::String& group : groups.getResourceGroups() )
            if ( !stream && group != resource.getGroup() )
                stream = groups.openResource( name, group, nullptr, false );
    }
    return stream ? std::optional( stream->getAsString() ) : std::nullopt;
}

} // namespace Vorl
