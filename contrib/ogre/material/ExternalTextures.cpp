#include <contrib/ogre/material/ExternalTextures.h>

#include <OgreExternalTextureSourceManager.h>
#include <OgreTechnique.h>

#include <contrib/ogre/material/PassRecord.h>
#include <vorl/report/Message.h>

namespace Vorl
{

namespace
{

/// `place` is the numbers of technique, pass and unit.
void Define( const Ogre::Material& material, const UnitRecord::ExternalSource& block, const char* place )
{
    auto& sources = Ogre::ExternalTextureSourceManager::getSingleton();
    Ogre::ExternalTextureSource* source = sources.getExternalTextureSource( block.type );
    if ( !source )
        return;
    sources.setCurrentPlugIn( block.type );
    source->setInputName( "" ); // it is still that of the block before
    source->setParameter( "set_T_P_S", place );
    for ( const auto& [name, value] : block.parameters )
        source->setParameter( name, value );
    source->createDefinedTexture( material.getName(), material.getGroup() );
}

} // namespace

void DefineExternalTextures( const Ogre::Material& material )
{
    bool isDefined = false;
    for ( unsigned short technique = 0; technique < material.getNumTechniques(); ++technique )
        for ( const Ogre::Pass* pass : material.getTechnique( technique )->getPasses() )
            if ( const PassRecord* record = PassRecord::Find( *pass ) )
                for ( std::size_t unit = 0; unit < record->units.size(); ++unit )
                    if ( const auto& block = record->units[unit].externalSource; !block.type.empty() )
                    {
                        Define( material, block, Message( technique, ' ', pass->getIndex(), ' ', unit ) );
                        isDefined = true;
                    }
    if ( !isDefined )
        Ogre::ExternalTextureSourceManager::getSingleton().destroyAdvancedTexture(
            material.getName(), material.getGroup() );
}

} // namespace Vorl
