#include <vorl/config/ConfigVariable.h>

#include <gtest/gtest.h>
#include <vorl/config/Config.h>

#include <support/ReportRecorder.h>

using namespace Vorl;

namespace
{

ConfigVariable<bool> g_global( "test_global", 4, true );

TEST( ConfigVariable, IsFoundByNameWhileItLives )
{
    ConfigVariable<int> local( "test_local", 2, 7 );
    EXPECT_EQ( GetConfigVarRegistry()->Find( "test_global" ), &g_global );
    EXPECT_EQ( GetConfigVarRegistry()->Find( "test_local" ), &local );
    EXPECT_EQ( local.GetFlags(), 2u );
    EXPECT_EQ( local.Get(), 7 );
}

} // namespace
