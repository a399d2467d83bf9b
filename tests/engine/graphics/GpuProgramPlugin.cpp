#include <vorl/graphics/GpuProgramPlugin.h>

#include <OgreGpuProgramParams.h>
#include <OgreRoot.h>
#include <gtest/gtest.h>

using namespace Vorl;

TEST( GpuProgramPlugin, SharedParamsAreFoundByNameOrEmpty )
{
    const Ogre::Root root( "", "", "" );
    GpuProgramPlugin plugin;
    const auto bloom = std::make_shared<Ogre::GpuSharedParameters>( "bloom_shared_params" );
    plugin.sharedParams[StringHash( "bloom_shared_params" )] = bloom;
    EXPECT_EQ( FindGpuSharedParams( plugin, "bloom_shared_params" ), bloom );
    EXPECT_FALSE( FindGpuSharedParams( plugin, "shadow_shared_params" ) );
    EXPECT_EQ( plugin.sharedParams.size(), 1u );
}
