#include <support/ReportRecorder.h>
#include <support/TextForm.h>
#include <vorl/identity/TeamManager.h>

using namespace Vorl;
using namespace testing;

namespace
{

struct TeamManagerTest : Test
{
    TeamManagerTest()
    {
        teams.Read( ParseKvp( R"(
            relations
            {
                hostility
                {
                    player "enemy|wild"
                }
            }
            teams
            {
                chief raider
                player
                ally player
                raider enemy
                enemy
                wild
            })" ) );
    }

    static bool IsHostile( const TeamManager& manager, const char* first, const char* second )
    {
        return manager.HasRelation( "hostility", manager.FindTeamId( first ), manager.FindTeamId( second ) );
    }

    ReportRecorder reports;
    TeamManager teams;
};

TEST_F( TeamManagerTest, AMisspeltRelationIsToldOnce )
{
    for ( int i = 0; i < 2; ++i )
        EXPECT_FALSE( teams.ReadRelationId( "hostilty" ) );
    EXPECT_TRUE( teams.ReadRelationId( "hostility" ) );
    EXPECT_THAT( reports.TakeLines(), ElementsAre( HasSubstr( "'hostilty'" ) ) );
}

TEST_F( TeamManagerTest, WhatIsSaidOfATeamHoldsForThoseBelowIt )
{
    teams.AddTeam( "pet", teams.FindTeamId( "ally" ) );
    teams.AddTeam( "wolf", teams.FindTeamId( "wild" ) );
    const std::tuple<const char*, const char*, bool> cases[] = { { "player", "enemy", true },
        { "ally", "chief", true }, { "pet", "wolf", true }, { "enemy", "player", false },
        { "player", "ally", false }, { "player", "nobody", false } };
    TeamManager loaded = Reloaded( teams );
    for ( const TeamManager* manager : { &teams, &loaded } )
        for ( const auto& [first, second, expected] : cases )
            EXPECT_EQ( IsHostile( *manager, first, second ), expected ) << first << " " << second;
    EXPECT_FALSE( teams.HasRelation( "love", {}, {} ) );
}

TEST_F( TeamManagerTest, AnIndexWithoutABitIsNoTeam )
{
    const TeamId beyond{ teams.FindTeamId( "enemy" ).m_idx + 32 };
    EXPECT_EQ( ToTeamMask( beyond ), EMPTY_TEAM );
    EXPECT_FALSE( teams.HasRelation( "hostility", teams.FindTeamId( "player" ), beyond ) );
    EXPECT_FALSE( teams.HasRelation( "hostility", beyond, teams.FindTeamId( "enemy" ) ) );
    EXPECT_EQ( reports.TakeAssertions(), Texts{ "t1.IsValid() && t1.m_idx < m_relationSet.size()" } );
}

TEST_F( TeamManagerTest, MasksAndTheirTexts )
{
    EXPECT_EQ( teams.FormatMask( TeamMask( 0x40000022 ) ), "player|wild" );
    EXPECT_EQ( teams.FormatMask( teams.ParseMask( "wild|all" ) ), "all" );
    EXPECT_EQ( teams.FormatMask( teams.ParseMask( "unknown" ) ), "unknown" );
    EXPECT_THAT( reports.TakeLines(), IsEmpty() );
    EXPECT_EQ( teams.ParseMask( "palyer|wild" ), 0x20 );
    EXPECT_THAT( reports.TakeLines(), ElementsAre( HasSubstr( "'palyer'" ) ) );
}

TEST_F( TeamManagerTest, CirclesAndA33rdTeamAreRefused )
{
    teams.AddTeam( "enemy", teams.FindTeamId( "chief" ) );
    for ( int i = 6; i < 32; ++i )
        EXPECT_EQ( teams.AddTeam( std::to_string( i ) ).m_idx, i );
    EXPECT_FALSE( teams.AddTeam( "more" ).IsValid() );
    EXPECT_THAT( reports.TakeAssertions(),
        ElementsAre( HasSubstr( "'enemy' cannot be below 'chief'" ), HasSubstr( "'more'" ) ) );
}

} // namespace
