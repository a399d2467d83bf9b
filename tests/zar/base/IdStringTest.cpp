#include <gtest/gtest.h>
#include <support/ReportRecorder.h>

#include <vorl/base/IdString.h>

using namespace Vorl;

TEST( IdString, ReadsAsItsText )
{
    ReportRecorder reports;
    EXPECT_STREQ( IdString( "mesh" ).GetString(), "mesh" );
    EXPECT_STREQ( IdString().GetString(), "" );
    EXPECT_STREQ( IdString( "" ).GetString(), "" );
    EXPECT_STREQ( IdString::Unregistered( "nobody" ).GetString(), "" );
    EXPECT_EQ( reports.TakeAssertions(), Texts{ "it != GetHashToStringMap().end()" } );
}
