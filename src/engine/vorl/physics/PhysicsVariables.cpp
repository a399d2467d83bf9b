#include <vorl/physics/PhysicsVariables.h>

#include <algorithm>
#include <cmath>

#include <vorl/config/ConfigVariable.h>

namespace Vorl
{

static constexpr int cFlags = 4;
static constexpr float cDefaultStepMs = 16.6f;

// Those that GetPhysicsSettings does not read have no counterpart in the physics layer.
static ConfigVariable<float> s_angularDamping( "physx_angular_damping", cFlags, 0.0f );
static ConfigVariable<float> s_bounceThreshold( "physx_bounce_threshold", cFlags, 2.0f );
static ConfigVariable<UtfString> s_broadPhaseType( "physx_broad_phase_type", cFlags, "SAP" );
static ConfigVariable<UtfString> s_debugHost( "physx_debug_host", cFlags, "localhost" );
static ConfigVariable<UtfString> s_dynamicStructure( "physx_dynamic_structure", cFlags, "dynamic_aabb" );
static ConfigVariable<bool> s_enablePvd( "physx_enable_pvd", cFlags, false );
static ConfigVariable<float> s_gravityScale( "physx_gravity_scale", cFlags, 1.0f );
static ConfigVariable<float> s_linearDamping( "physx_linear_damping", cFlags, 0.0f );
static ConfigVariable<int> s_phaseRegionOffset( "physx_phase_region_offset", cFlags, 100 );
static ConfigVariable<int> s_phaseRegionSize( "physx_phase_region_size", cFlags, 100 );
static ConfigVariable<unsigned> s_rebuildRate( "physx_rebuild_rate", cFlags, 100 );
static ConfigVariable<float> s_sceneLength( "physx_scene_length", cFlags, 1.0f );
static ConfigVariable<float> s_sceneMass( "physx_scene_mass", cFlags, 1000.0f );
static ConfigVariable<float> s_sceneSpeed( "physx_scene_speed", cFlags, 10.0f );
static ConfigVariable<UtfString> s_staticStructure( "physx_static_structure", cFlags, "static_aabb" );
static ConfigVariable<float> s_stepMs( "physx_step_ms", cFlags, cDefaultStepMs );
static ConfigVariable<int> s_subLevel( "physx_sub_level", cFlags, 7 );
static ConfigVariable<bool> s_useRwLock( "physx_use_rw_lock", cFlags, false );
static ConfigVariable<int> s_workerThreads( "physx_worker_threads", cFlags, 2 );

static float GetWithin( const ConfigVariable<float>& variable, float least, float most, float otherwise )
{
    const float value = variable.Get();
    return std::isnan( value ) ? otherwise : std::clamp( value, least, most );
}

PhysicsSettings GetPhysicsSettings()
{
    constexpr float cEarthGravity = 9.81f;
    return { .stepSeconds = GetWithin( s_stepMs, 1, 100, cDefaultStepMs ) / 1000,
        .gravity = GetWithin( s_gravityScale, -1000, 1000, 1 ) * cEarthGravity,
        .bounceThreshold = GetWithin( s_bounceThreshold, 0, 1e6f, 2 ),
        .linearDamping = GetWithin( s_linearDamping, 0, 10, 0 ),
        .angularDamping = GetWithin( s_angularDamping, 0, 10, 0 ) };
}

} // namespace Vorl
