#include <vorl/data/Database.h>

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <support/ReportRecorder.h>
#include <vorl/base/RunningScript.h>

using namespace Vorl;
using testing::ElementsAre;

namespace
{

TEST( Database, FindsValuesByHash )
{
    Database database;
    database.Set( "stage", 3 );
    database.Set( "speed", 1.5f );
    database.RemoveKey( "stage" );
    EXPECT_EQ( *database.FindByHash<float>( StringHash( "speed" ) ), 1.5f );
    EXPECT_EQ( database.FindByHash<int>( StringHash( "speed" ) ), nullptr );
    EXPECT_EQ( database.FindByHash<int>( StringHash( "stage" ) ), nullptr );
}

TEST( Database, KeepsOneTypedValueForEachKey )
{
    Database database;
    database.Set( "stage", 3 );
    database.Set( "speed", 1.5f );
    database.Set( "name", "a name that is longer than a string's own room" );
    database.Set( "place", Math::Vector3( 1, 2, 3 ) );
    // two keys with one hash
    database.Set( "glbvs", 1 );
    database.Set( "yacxa", 2 );

    EXPECT_EQ( database.Get<int>( "stage" ), 3 );
    EXPECT_EQ( database.Get<Math::Vector3>( "place" ), Math::Vector3( 1, 2, 3 ) );
    EXPECT_EQ( database.Get<int>( "glbvs" ), 1 );
    EXPECT_EQ( database.Get<int>( "yacxa" ), 2 );
    EXPECT_FALSE( database.Has<float>( "stage" ) );
    EXPECT_EQ( database.GetOrDefault<float>( "stage", 0.5f ), 0.5f );
    EXPECT_EQ( database.GetOrDefault<float>( "speed", 0.5f ), 1.5f );

    const Database copy = database;
    database.Set( "name", 7 );
    EXPECT_TRUE( database.RemoveKey( "glbvs" ) );
    EXPECT_FALSE( database.RemoveKey( "glbvs" ) );
    EXPECT_THAT( database.GetKeys<int>(), ElementsAre( "stage", "name", "yacxa" ) );
    EXPECT_EQ( database.Get<int>( "yacxa" ), 2 );
    EXPECT_EQ( copy.Get<UtfString>( "name" ), "a name that is longer than a string's own room" );
    EXPECT_THAT( copy.GetKeys<int>(), ElementsAre( "stage", "glbvs", "yacxa" ) );

    ReportRecorder reports;
    testing::internal::CaptureStdout();
    {
        const RunningScript script( "orc" );
        EXPECT_EQ( database.Get<UtfString>( "name" ), "" );
    }
    EXPECT_THAT( testing::internal::GetCapturedStdout(), testing::HasSubstr( "orc: VORL_ASSERT" ) );
    EXPECT_EQ( reports.TakeAssertions(), Texts{ "ERROR: the database has no such value: 'name'" } );
}

} // namespace
