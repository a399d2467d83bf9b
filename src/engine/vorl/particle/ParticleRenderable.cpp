#include <vorl/particle/ParticleRenderable.h>

#include <contrib/ogre/lock/OgreLock.h>
#include <contrib/particle_core/OgreValues.h>
#include <contrib/particle_core/ParticleSystem.h>

#include <vorl/config/ConfigVariable.h>
#include <vorl/drawing/GraphicsSettings.h>
#include <vorl/particle/ParticleTimings.h>
#include <vorl/report/Report.h>
#include <vorl/scene/GraphicsScene.h>

namespace Vorl
{

namespace
{

ConfigVariable<bool> g_enableParticleScaling( "r_enable_particle_scaling", 4, true );
ConfigVariable<float> g_shadowNearFarDistance( "shadow_near_far_distance", 4, 300.0f );
ConfigVariable<bool> g_disableSave( "disable_save", 4, false );

/// Until then its bounds tell little.
constexpr float cAgeForCulling = 0.5f;

/// However long the frame is in which it starts, its beginning is seen.
constexpr float cLongestFirstStep = 1.0f / 60;

/// One in so many frames is enough for what nobody sees.
constexpr std::uint32_t cFramesUnseen = 15;

} // namespace

ParticleRenderable::ParticleRenderable( GraphicsScene& scene )
    : m_scene( scene )
    // Those that come together are due in different frames.
    , m_unseenCount( std::uint32_t( reinterpret_cast<std::uintptr_t>( this ) / sizeof( *this ) ) )
{
}

ParticleRenderable::~ParticleRenderable()
{
    ReturnSystem();
}

void ParticleRenderable::ReturnSystem()
{
    m_subRenderables.clear();
    if ( m_system )
        m_parent->ReleaseSystem( std::exchange( m_system, nullptr ) );
    m_parent = nullptr;
    m_isStarted = false;
    m_cullingRadius = -1;
}

void ParticleRenderable::ChangeParticle( SharedPtr<Particle> particle, float playedFor )
{
    ReturnSystem();
    m_playedFor = playedFor;
    if ( !particle )
        return;
    m_system = particle->AcquireSystem();
    m_timing = &GetParticleTimings( particle->GetNameId() );
    m_subRenderables.reserve( 2 * m_system->getTechniques().size() );
    m_parent = std::move( particle );
}

void ParticleRenderable::RefreshMaterials()
{
    const OgreLock lock;
    if ( m_system )
        m_system->refreshMaterials();
}

void ParticleRenderable::ReleaseParticleSystem()
{
    if ( !m_isStarted || !m_parent->FadesOutOnRelease() )
        return Release();
    m_system->fadeOut();
    m_isStopRequested = true;
}

void ParticleRenderable::Release()
{
    if ( m_releaseCountdown != cNotReleased )
        return;
    ReturnSystem();
    m_scene.RemoveRenderable( *this );
    ScheduleRelease();
}

bool ParticleRenderable::IsSystemStopped() const
{
    return m_system->getState() == ParticleCore::SystemState::stopped;
}

void ParticleRenderable::SetTransform( const Math::Transform& transform, bool isTeleported )
{
    if ( !m_system || m_isStopRequested )
        return;
    const Ogre::Vector3 position = ParticleCore::toOgre( transform.position );
    const Ogre::Quaternion orientation = ParticleCore::toOgre( transform.orientation );
    // A node ends the program over what is no number. The effect stays where it was.
    if ( !std::isfinite( position.squaredLength() + Dot( transform.scale, transform.scale ) ) ||
         !std::isnormal( orientation.Norm() ) )
        return;
    m_position = transform.position;
    m_scale = transform.scale;
    m_system->getParentNode()->setPosition( position );
    m_system->getParentNode()->setOrientation( orientation );
    if ( isTeleported )
        m_system->jump();
}

void ParticleRenderable::ApplyParameters()
{
    const std::span<const float> multiplier = GetCustomParameter( GraphicsKeys::cEmissionMultiplier );
    m_system->setEmissionMultiplier( multiplier.empty() ? 1 : multiplier[0] );
    const ParticleCore::SystemDefinition& definition = m_parent->GetDefinition();
    const Math::Vector3 scale = m_scale * definition.scale;
    const std::span<const float> velocity = GetCustomParameter( GraphicsKeys::cScaleVelocity );
    if ( !velocity.empty() )
        m_system->setScaleVelocity( velocity[0] );
    if ( velocity.empty() && g_enableParticleScaling.Get() )
    {
        const Math::Vector3 size = Max( m_scale, -m_scale );
        m_system->setScaleVelocity( std::max( { size.x, size.y, size.z } ) * definition.scaleVelocity );
        m_system->setScale( scale );
    }
    else // it keeps its size, but is mirrored all the same
        m_system->setScale( Math::Vector3::Zip( m_system->scale, scale,
            []( float own, float wanted ) { return std::copysign( own, wanted ); } ) );
}

void ParticleRenderable::Update( const FrameBlendInfo& frame )
{
    std::chrono::duration<float> passed = frame.logicTime - std::exchange( m_latestUpdate, frame.logicTime );
    if ( !m_system )
        return;
    const ParticleTimingEntry::Measurement measurement{ m_timing->updates };
    ApplyParameters(); // they hold for what the start fast-forwards too
    if ( !std::exchange( m_isStarted, true ) )
    {
        m_system->start();
        passed = std::chrono::duration<float>( m_playedFor + std::min( frame.timeStep, cLongestFirstStep ) );
    }
    // The last one decides on the level of detail: the nearest, as in a split screen each player sees it.
    std::ranges::sort( m_cameras, std::greater(),
        [this]( const ParticleCore::CameraInfo& camera )
        { return ( camera.position - m_position ).Length(); } );
    for ( const ParticleCore::CameraInfo& camera : m_cameras )
        m_system->notifyCamera( camera );
    m_system->advance( passed.count() );
    m_boundingRadius = m_system->getBoundingRadius();
    m_cullingRadius =
        m_system->fixedTimeout <= 0 && m_system->getTimeSinceStart() > cAgeForCulling ? m_boundingRadius : -1;
}

void ParticleRenderable::PrepareFrame()
{
    if ( !m_system || IsSystemStopped() || m_cameras.empty() )
        return m_subRenderables.clear();
    const ParticleTimingEntry::Measurement measurement{ m_timing->captures };
    thread_local ParticleCore::RenderList queued;
    queued.clear();
    m_system->queueForRendering( queued, false );
    CaptureParticles( queued, m_subRenderables );
}

bool ParticleRenderable::IsDueUnseen()
{
    const std::uint32_t count = m_unseenCount + 1;
    m_unseenCount = count;
    return count % cFramesUnseen == 0;
}

Optional<float> ParticleRenderable::GetCullingRadius() const
{
    const float radius = m_cullingRadius;
    return radius >= 0 ? Optional<float>( radius ) : std::nullopt;
}

void ParticleRenderable::GetRenderOperation( Ogre::RenderOperation& ) const
{
    Assert( "ParticleRenderable cannot be rendered directly" );
}

} // namespace Vorl
