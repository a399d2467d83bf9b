#include "ServicesTest.h"

#include <vorl/user/ClipRecorder.h>

using namespace Vorl;
using namespace testing;

namespace
{

struct Clips : ServicesTest
{
    Clips()
    {
        gfe.installed = true;
        Start();
    }

    ClipRecorderSession* OpenRace()
    {
        Get<ClipRecorder>().RegisterHighlights( { { ClipHighlightKind::Incident, "crash" } } );
        return Get<ClipRecorder>().OpenSession( "race" );
    }

    /// Fails requests until none is sent any more, and lists them.
    Texts FailAll()
    {
        Texts names;
        for ( ; !gfe.pending.empty(); gfe.Answer( 0, -7 ) )
            names.push_back( gfe.pending[0].name );
        return names;
    }

    /// A session that is made anew has all its retries; one that has used them up has none.
    bool IsSameSession()
    {
        Get<ClipRecorder>().OpenSession( "race" )->OpenGroup();
        return FailAll().size() == 1;
    }
};

} // namespace

TEST_F( Clips, MostMachinesRecordNothing )
{
    gfe.installed = false;
    EXPECT_EQ( OpenRace(), nullptr );
    EXPECT_EQ( reports.TakeLines(), Texts{ "NVGSDK_Create status : -1" } );
}

TEST_F( Clips, HighlightsAreRegisteredAndKept )
{
    gfe.permissions[2] = Gfe::Permission::Denied;
    ClipRecorderSession& race = *OpenRace();
    Get<ClipRecorder>().RegisterHighlights(
        { { ClipHighlightKind::Milestone, "lap" }, { ClipHighlightKind( 5 ), "odd" } } );
    EXPECT_EQ( reports.TakeAssertions(), Texts{ "false" } );
    race.OpenGroup();
    race.SetVideoHighlight( "too early", 1, 1 );
    gfe.AnswerAll();
    EXPECT_EQ( gfe.appName, "Game" );
    EXPECT_THAT( gfe.permissions,
        ElementsAre( Gfe::Permission::Granted, Gfe::Permission::Granted, Gfe::Permission::Denied ) );
    EXPECT_THAT( gfe.highlights,
        ElementsAre( Pair( "crash", FieldsAre( 4, 512, "crash" ) ), Pair( "lap", FieldsAre( 1, 512, "lap" ) ),
            Pair( "odd", FieldsAre( 0, 512, "odd" ) ) ) );

    race.SetVideoHighlight( "crash", 10, 5 );
    race.SetVideoHighlight( "lap", INT32_MAX, 0 );
    race.CloseGroup( true );
    Get<ClipRecorder>().CloseSession( "race" );
    Get<ClipRecorder>().CloseSession( "race" );
    for ( ; !gfe.pending.empty(); RunFrames() )
        gfe.Answer( gfe.pending.size() - 1 );
    EXPECT_THAT( gfe.clips,
        ElementsAre( FieldsAre( "race", "lap", INT32_MIN, 0 ), FieldsAre( "race", "crash", -10000, 5000 ) ) );
    EXPECT_EQ( gfe.summaries, Texts{ "race" } );
    EXPECT_THAT( gfe.openGroups, IsEmpty() );
}

TEST_F( Clips, AGroupThatIsClosedBeforeItIsOpenDoesNotStayOpen )
{
    ClipRecorderSession& race = *OpenRace();
    race.OpenGroup();
    race.CloseGroup( false );
    gfe.AnswerAll();
    gfe.AnswerAll();
    EXPECT_THAT( gfe.openGroups, IsEmpty() );
}

TEST_F( Clips, ARaceMayBeginBeforeTheEndOfTheLastIsConfirmed )
{
    ClipRecorderSession& race = *OpenRace();
    race.OpenGroup();
    gfe.AnswerAll();
    race.CloseGroup( true );
    race.OpenGroup();
    gfe.AnswerAll();
    race.SetVideoHighlight( "crash", 1, 1 );
    race.CloseGroup( false );
    race.OpenGroup();
    race.CloseGroup( true );
    gfe.AnswerAll();
    EXPECT_EQ( gfe.clips.size(), 1u );
    EXPECT_EQ( gfe.summaries, ( Texts{ "race", "race" } ) );
    EXPECT_THAT( gfe.openGroups, IsEmpty() );
}

TEST_F( Clips, FailuresAreRetriedThreeTimes )
{
    ClipRecorderSession& race = *OpenRace();
    EXPECT_THAT(
        FailAll(), ElementsAre( "RequestPermissions", "Configure", "Configure", "Configure", "Configure" ) );
    EXPECT_THAT( reports.TakeLines(), Contains( "NVGSDK_Highlights_ConfigureAsync status -7" ) );
    race.OpenGroup();
    EXPECT_EQ( FailAll(), Texts( 4, "OpenGroup" ) );
}

TEST_F( Clips, ASessionGoesWhenItIsGivenBackAndAtRest )
{
    ClipRecorder& recorder = Get<ClipRecorder>();
    ClipRecorderSession& race = *OpenRace();
    gfe.AnswerAll();
    race.OpenGroup();
    recorder.CloseSession( "race" );
    RunFrames();
    EXPECT_EQ( FailAll().size(), 4u ) << "it lives to hear its answers";

    EXPECT_EQ( recorder.OpenSession( "race" ), &race );
    RunFrames();
    EXPECT_TRUE( IsSameSession() ) << "it waits no more";

    recorder.CloseSession( "race" );
    RunFrames();
    EXPECT_FALSE( IsSameSession() );
}

TEST_F( Clips, NothingIsSentAgainAtTheEnd )
{
    OpenRace()->OpenGroup();
    ASSERT_EQ( gfe.pending.size(), 2u );
    services.reset();
    EXPECT_TRUE( gfe.pending.empty() );
}
