#include <vorl/material/Material.h>

#include <OgreMaterialManager.h>
#include <OgreRoot.h>
#include <OgreTechnique.h>

#include <contrib/ogre/material/PassRecord.h>
#include <vorl/material/LibraryResource.h>
#include <vorl/report/Report.h>

namespace Vorl
{

namespace
{

bool CanBeDrawn( Ogre::Technique* technique )
{
    const Ogre::RenderSystem* renderSystem = Ogre::Root::getSingleton().getRenderSystem();
    if ( Ogre::StringStream reasons;
         renderSystem && renderSystem->getCapabilities() && !technique->checkGPURules( reasons ) )
        return false;
    // What only shadows and rays need does not keep it from being seen.
    for ( Ogre::Pass* pass : technique->getPasses() )
        for ( const PassSlot place :
            { PassSlot::Vertex, PassSlot::Fragment, PassSlot::Geometry, PassSlot::Compute } )
            if ( const ProgramSlot& slot = PassRecord::Of( *pass ).GetSlot( place );
                 slot.program && !slot.shader )
                return false;
    return true;
}

} // namespace

Material::~Material()
{
    if ( m_record.isLocked )
        Assert( "!mIsLocked" );
    SetOgreMaterial( {} );
}

void Material::SetOgreMaterial( Ogre::MaterialPtr material )
{
    const OgreLock lock;
    m_passes.clear();
    m_canBeDrawn = false;
    if ( m_material )
    {
        ReleaseLibraryResource<Ogre::MaterialManager>( m_material );
        // The library keeps passes until it is told that nothing draws them any more.
        Ogre::Pass::processPendingPassUpdates();
    }
    m_material = std::move( material );
    if ( !m_material || m_material->getTechniques().empty() )
        return;

    const auto& techniques = m_material->getTechniques();
    const auto best = std::ranges::find_if( techniques, Vorl::CanBeDrawn );
    m_canBeDrawn = best != techniques.end();
    for ( Ogre::Pass* pass : ( m_canBeDrawn ? *best : techniques.front() )->getPasses() )
    {
        m_passes.push_back( &PassRecord::Of( *pass ) );
        // The library computes these at their first use, which may be on several threads at once.
        for ( const Ogre::TextureUnitState* unit : pass->getTextureUnitStates() )
            unit->getTextureTransform();
    }
}

} // namespace Vorl
