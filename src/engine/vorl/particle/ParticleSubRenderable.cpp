#include <vorl/particle/ParticleSubRenderable.h>

#include <OgreMaterial.h>
#include <OgreRenderable.h>
#include <OgreTechnique.h>

#include <contrib/ogre/lock/OgreLock.h>
#include <vorl/drawing/ParticleTechniqueGenerator.h>
#include <vorl/material/ErrorMaterial.h>
#include <vorl/material/Material.h>
#include <vorl/resource/ResourceManager.h>

namespace Vorl
{

namespace
{

enum class Transparency
{
    Solid,
    Sorted,
    Unsorted
};

SharedPtr<Material> FindLoadedMaterial( UtfStringView name )
{
    const SharedPtr<Resource> found =
        ResourceManager::Instance()->FindResource( name, GetTypeHash<Material>() );
    return found && found->IsLoaded() ? std::static_pointer_cast<Material>( found ) : nullptr;
}

const SharedPtr<Material>& GetMaterialOf( Ogre::Renderable& renderable )
{
    if ( !renderable.getUserObjectBindings().getUserAny().has_value() )
        AssignParticleMaterial( renderable, cErrorParticleName );
    return *Ogre::any_cast<SharedPtr<Material>>( &renderable.getUserObjectBindings().getUserAny() );
}

Transparency GetTransparency( const Material* material )
{
    if ( !material || material->GetOgreMaterial()->getTechniques().empty() )
        return Transparency::Solid;
    const Ogre::Technique& technique = *material->GetOgreMaterial()->getTechnique( 0 );
    const bool hidesOthers = technique.isDepthWriteEnabled() && technique.isDepthCheckEnabled() &&
                             !technique.hasColourWriteDisabled();
    if ( !technique.isTransparentSortingForced() && ( !technique.isTransparent() || hidesOthers ) )
        return Transparency::Solid;
    return technique.isTransparentSortingEnabled() ? Transparency::Sorted : Transparency::Unsorted;
}

bool IsDrawnBefore( const ParticleCore::QueuedRenderable& a, const ParticleCore::QueuedRenderable& b )
{
    const auto getKey = []( const ParticleCore::QueuedRenderable& queued )
    {
        return std::tuple(
            queued.group, queued.priority, GetTransparency( GetMaterialOf( *queued.renderable ).get() ) );
    };
    return getKey( a ) < getKey( b );
}

} // namespace

void ParticleSubRenderable::Setup( const ParticleCore::QueuedRenderable& queued )
{
    queued.renderable->getRenderOperation( m_operation = {} );

    Ogre::Matrix4 world;
    queued.renderable->getWorldTransforms( &world );
    if ( world[3][0] != 0 || world[3][1] != 0 || world[3][2] != 0 || world[3][3] != 1 )
        Assert( "ogreMatrix->isAffine()" );
    for ( int row = 0; row < 4; ++row )
        m_world.rows[row] = { world[row][0], world[row][1], world[row][2], world[row][3] };
    m_worldTransforms = &m_world;
    m_numWorldTransforms = 1;

    // Mostly it is that of the last frame, whose count all workers would fight over.
    if ( const SharedPtr<Material>& material = GetMaterialOf( *queued.renderable ); material != m_material )
        m_material = material;
    m_renderQueueGroup = queued.group;
    m_techniqueKey = queued.techniqueKey;
}

std::size_t ParticleSubRenderable::FillPassNodes( PassSubmitEntry* entries, std::size_t capacity ) const
{
    return FillPassEntries( *this,
        ParticleTechniqueGenerator::GetTechnique( m_material.get(), m_techniqueKey ), entries, capacity );
}

void CaptureParticles( ParticleCore::RenderList& queued, Vector<ParticleSubRenderable>& captured )
{
    // They are few, and std::stable_sort would allocate.
    for ( auto next = queued.begin(); next != queued.end(); ++next )
        std::rotate( std::upper_bound( queued.begin(), next, *next, &IsDrawnBefore ), next, next + 1 );
    captured.resize( queued.size() );
    for ( std::size_t i = 0; i < queued.size(); ++i )
        captured[i].Setup( queued[i] );
}

void AssignParticleMaterial( Ogre::Renderable& renderable, UtfStringView name )
{
    SharedPtr<Material> material = FindLoadedMaterial( name );
    if ( !material )
        material = FindLoadedMaterial( cErrorParticleName );
    const OgreLock lock;
    if ( material )
        material->GetRecord().isParticleGenerator = true;
    renderable.getUserObjectBindings().setUserAny( Ogre::Any( material ) );
}

} // namespace Vorl
