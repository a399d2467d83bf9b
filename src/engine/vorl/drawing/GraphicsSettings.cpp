#include <vorl/drawing/GraphicsSettings.h>

#include <vorl/scene/UserRenderableFlagIds.h>

namespace Vorl
{

ConfigVariable<int> g_bakeRcPoolSize( "bake_rc_pool_size", 4, 6 );
ConfigVariable<int> g_blasRcPoolSize( "blas_rc_pool_size", 4, 6 );
ConfigVariable<int> g_disableConstantOffset( "r_disable_constant_offset", 4, 0 );
ConfigVariable<float> g_visibleFrustumMargin( "visible_frustum_margin", 4, 0.0f );
static ConfigVariable<UtfString> g_benchmarkShowConfig( "benchmark_show_config", 4, "" );
static ConfigVariable<UtfString> g_benchmarkShowSections( "benchmark_show_sections", 4, "" );

static std::uint32_t AddUserFlag( const char* name )
{
    return std::uint32_t( 1ull << UserRenderableFlagIds::Instance().GetOrAddId( name ) );
}

const std::uint32_t g_raytracingSimulateFlag = AddUserFlag( "raytracing_simulate" );
const std::uint32_t g_raytracingVisibleFlag = AddUserFlag( "raytracing_visible" );
const std::uint32_t g_decalStaticFlag = AddUserFlag( "decal_static" );

} // namespace Vorl
