#include <engine/resource/ResourceManagerTest.h>

using testing::Contains;
using testing::HasSubstr;

using NamesakesTest = ResourceManagerTest;

TEST_F( NamesakesTest, TheLastFileByItsPathCountsAndBothAreTold )
{
    for ( const char* sub : { "b", "d", "a", "c" } )
    {
        std::filesystem::create_directory( folder / sub );
        Write( ( std::string( sub ) + "/x.note" ).c_str(), sub );
    }
    Mount();
    EXPECT_EQ( Load( "x.note" ), "d" );
    EXPECT_THAT(
        reports.TakeLines(), Contains( "Two files give `x.note`: 'd\\x.note' counts, not 'c\\x.note'" ) );
}

struct NamesOfOneHash : ResourceManagerTest
{
    NamesOfOneHash()
        : ResourceManagerTest( { .severalInFile = true } )
    {
    }
};

TEST_F( NamesOfOneHash, AreNotMistakenForEachOther )
{
    Write( "all.note", "costarring first\nliquid second\n" );
    Mount();
    EXPECT_EQ( Load( "costarring" ), "first" );
    EXPECT_THAT( reports.TakeAssertions(), Contains( HasSubstr( "`liquid`" ) ) );
}
