#include <thread>
#include <vector>

#include <gtest/gtest.h>
#include <support/ReportRecorder.h>

#include <vorl/base/IdString.h>

using namespace Vorl;

TEST( IdString, ReadsAsItsText )
{
    ReportRecorder reports;
    EXPECT_STREQ( IdString( "mesh" ).GetString(), "mesh" );
    EXPECT_STREQ( IdString::Unregistered( "mesh" ).GetString(), "mesh" );
    EXPECT_EQ( IdString( "mesh" ), IdString::Unregistered( "mesh" ) );
    EXPECT_STREQ( IdString().GetString(), "" );
    EXPECT_STREQ( IdString::GetString( StringHash::cEmptyText ), "" );
    EXPECT_TRUE( IdString( "" ).IsEmpty() );

    EXPECT_STREQ( IdString::Unregistered( "nobody" ).GetString(), "" );
    EXPECT_EQ( reports.TakeAssertions(), Texts{ "it != GetHashToStringMap().end()" } );
}

TEST( IdString, TheFirstTextOfAHashStays )
{
    EXPECT_STREQ( RegisterHashedString( 12345, "first" ), "first" );
    EXPECT_STREQ( RegisterHashedString( 12345, "second" ), "first" );
    EXPECT_STREQ( GetHashedStringText( 12345 ), "first" );
}

TEST( IdString, TextsOfManyThreadsStayWhereTheyAre )
{
    constexpr std::size_t cThreads = 4;
    constexpr std::size_t cNames = 40000;
    const auto name = []( std::size_t i ) { return std::string( i % 50, 'n' ) + std::to_string( i ); };

    std::vector<std::vector<const char*>> texts( cThreads );
    std::vector<std::thread> threads;
    for ( std::vector<const char*>& mine : texts )
        threads.emplace_back(
            [&]
            {
                for ( std::size_t i = 0; i < cNames; ++i )
                    mine.push_back( IdString( name( i ) ).GetString() );
            } );
    for ( std::thread& thread : threads )
        thread.join();

    for ( std::size_t i = 0; i < cNames; ++i )
        ASSERT_EQ( texts[0][i], name( i ) );
    for ( const std::vector<const char*>& others : texts )
        EXPECT_EQ( others, texts[0] );
}
