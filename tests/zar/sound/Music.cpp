#include "SoundTest.h"

#include <map>

#include <vorl/sound/MusicPlayerAbstract.h>

using namespace Vorl;

namespace
{

std::map<UtfStringView, PlaylistDef> g_playlists = {
    { "pair", { { "1.wav", "2.wav" } } },
    { "long", { { "long.wav" }, 0.5f } },
    { "broken", { { "missing.wav" } } },
    { "edited", {} },
};

const bool s_filed = FilePlaylistFinder( []( UtfStringView name ) -> SharedPtr<const PlaylistDef>
    { return g_playlists.contains( name ) ? MakeShared<PlaylistDef>( g_playlists.at( name ) ) : nullptr; } );

struct Music : SoundTest
{
    Music()
    {
        Write( "1.wav", MakeWav( { 1 } ) );
        Write( "2.wav", MakeWav( { 2 } ) );
        Write( "long.wav", MakeWav( Samples( cRate, 16384 ) ) );
        Open();
        player = library->GetMusicPlayer();
    }

    MusicPlayerAbstract* player;
};

TEST_F( Music, TwoTracksTakeTurns )
{
    player->SelectPlaylist( "pair", 0 );
    const Samples heard = Run( 30 ).GetSounding();
    EXPECT_GT( heard.size(), 5u );
    EXPECT_EQ( std::ranges::adjacent_find( heard ), heard.end() );
}

TEST_F( Music, AFadeOfAnyLengthBeginsAtThePresentVolume )
{
    player->SetVolume( 0.8f );
    player->SelectPlaylist( "long", 0 );
    EXPECT_FLOAT_EQ( Run( 3 ).GetLeft(), 0.2f );
    player->SelectPlaylist( "broken", 4 );
    player->SelectPlaylist( "pair", 9 );
    player->Update( 1 );
    EXPECT_FLOAT_EQ( player->GetVolume(), 0.6f );
    EXPECT_EQ( player->GetStatusText(), "PLAYING: long - long.wav -> pair in 3.00 sec.\n" );
    player->Update( 3 );
    player->Update( 0 );
    EXPECT_FLOAT_EQ( player->GetVolume(), 0.8f );
    EXPECT_TRUE( player->GetStatusText().View().starts_with( "PLAYING: pair - " ) );
}

TEST_F( Music, FadedOutItPausesUntilItIsResumed )
{
    player->SelectPlaylist( "long", 0 );
    Run( 3 );
    player->FadeOut();
    for ( int step = 0; step < 20; ++step )
    {
        player->Update( 0.1f );
        EXPECT_LE( Run( 1 ).GetLeft(), 0.25f * ( 1 - 0.05f * float( step ) ) );
    }
    EXPECT_EQ( Run( 6 ).GetLeft(), 0 );
    EXPECT_EQ( player->GetVolume(), 1 );
    player->Resume();
    EXPECT_NEAR( Run( 1 ).GetLeft(), 0.25f, 1e-5f );
}

TEST_F( Music, DuckingGivesBackTheVolumeUnlessAnotherWasSet )
{
    player->SelectPlaylist( "long", 0 );
    Run( 2 );
    player->Duck();
    player->SelectPlaylist( "pair", 1 );
    player->Update( 0.5f );
    EXPECT_FLOAT_EQ( player->GetVolume(), 0.1f );
    player->Update( 0.5f );
    player->Update( 0 );
    player->Unduck();
    EXPECT_EQ( player->GetVolume(), 1 );

    player->Duck();
    player->SetVolume( 0.5f );
    player->Unduck();
    EXPECT_EQ( player->GetVolume(), 0.5f );

    player->Duck();
    player->SetDuckVolume( 0.3f );
    EXPECT_EQ( player->GetVolume(), 0.3f );
    player->Unduck();
    EXPECT_EQ( player->GetVolume(), 0.5f );

    player->HandleInput( MusicPlayerAbstract::Input::StopNow );
    player->Duck();
    player->Unduck();
    EXPECT_EQ( player->GetVolume(), 0.5f );
}

TEST_F( Music, TheVolumeThatIsSetOutlastsFadesAndDucking )
{
    player->SelectPlaylist( "long", 0 );
    Run( 2 );
    player->SelectPlaylist( "pair", 1 );
    player->Update( 0.5f );
    player->SetVolume( 0.4f );
    EXPECT_FLOAT_EQ( player->GetVolume(), 0.5f );
    player->Update( 0.25f );
    EXPECT_FLOAT_EQ( player->GetVolume(), 0.1f );
    player->Update( 0.25f );
    player->Update( 0 );
    EXPECT_FLOAT_EQ( player->GetVolume(), 0.4f );

    player->Duck();
    player->SetVolume( 0.6f );
    player->SelectPlaylist( "long", 0 );
    player->Update( 0 );
    EXPECT_FLOAT_EQ( player->GetVolume(), 0.2f );
    player->Unduck();
    EXPECT_FLOAT_EQ( player->GetVolume(), 0.6f );
}

TEST_F( Music, AfterAMissingTrackTheNextRequestIsHeard )
{
    player->SelectPlaylist( "pair", 0 );
    Run( 30 );
    Write( "1.wav", "" ); // what is known of it is kept, but it cannot be read any more
    for ( const char* track : { "missing.wav", "1.wav" } )
        for ( const bool isSelected : { true, false } )
        {
            g_playlists["edited"].tracks = { track };
            player->SelectPlaylist( "edited", 0 );
            player->Update( 0 );
            Run( 3 );
            g_playlists["edited"].tracks = { "long.wav" };
            EXPECT_EQ( Run( 10 ).GetLeft(), 0 ) << "nobody has asked";
            isSelected ? player->SelectPlaylist( "edited", 0 ) : player->Resume();
            EXPECT_EQ( Run( 3 ).GetLeft(), 0.5f ) << track << isSelected;
            player->SelectPlaylist( "pair", 0 );
            player->Update( 0 );
            Run( 3 );
        }
    reports.TakeAssertions();
}

TEST_F( Music, AnEditedTrackBeginsAnew )
{
    player->SelectPlaylist( "long", 0 );
    EXPECT_EQ( Run( 4 ).GetLeft(), 0.25f );
    Write( "long.wav", MakeWav( Samples( cRate, 8192 ) ) );
    EXPECT_TRUE( RunUntil( [this] { return Run( 1 ).GetLeft() == 0.125f; } ) );
}

TEST_F( Music, ATrackThatCannotBeReadIsPassedOverUntilItCan )
{
    g_playlists["edited"].tracks = { "missing.wav", "late.wav", "long.wav" };
    player->SelectPlaylist( "edited", 0 );
    for ( int track = 0; track < 10; ++track )
        EXPECT_EQ( Run( 110 ).GetLeft(), 0.5f );

    g_playlists["edited"].tracks = { "late.wav" };
    EXPECT_EQ( Run( 110 ).left.back(), 0 );
    Write( "late.wav", MakeWav( Samples( cRate, 8192 ) ) );
    EXPECT_TRUE( RunUntil( [this] { return Run( 1 ).GetLeft() == 0.25f; } ) );
}

TEST_F( Music, ATrackThatIsBeingOpenedCanBeStopped )
{
    player->SelectPlaylist( "long", 0 );
    player->Update( 0 );
    player->HandleInput( MusicPlayerAbstract::Input::StopNow );
    EXPECT_EQ( Run( 10 ).GetLeft(), 0 );
    player->Resume();
    EXPECT_EQ( Run( 4 ).GetLeft(), 0.25f );
}

TEST_F( Music, AfterATrackThatGotNoVoiceTheNextRequestIsHeard )
{
    XAudio2::GetHost().Fail( "CreateSourceVoice", -7 );
    player->SelectPlaylist( "long", 0 );
    EXPECT_EQ( Run( 3 ).GetLeft(), 0 );
    XAudio2::GetHost().Fail( "CreateSourceVoice", 0 );
    player->SelectPlaylist( "long", 0 );
    EXPECT_GT( Run( 3 ).GetLeft(), 0 );
    reports.TakeAssertions();
}

TEST_F( Music, AListenerMaySelectAPlaylist )
{
    struct Listener final : MusicPlayerListener
    {
        UtfString RemapPlaylist( const UtfString& name ) override
        {
            if ( name == "broken" )
                GetSoundLibrary()->GetMusicPlayer()->SelectPlaylist( "pair", 0 );
            return name == "pair" ? "long" : name;
        }
    } listener;

    player->AddListener( &listener );
    player->SelectPlaylist( "broken", 0 );
    EXPECT_EQ( Run( 3 ).GetLeft(), 0.25f );
}

TEST_F( Music, WithoutATrackOrADeviceCallsAreHarmless )
{
    player->SelectPlaylist( "unknown", 0 );
    player->SelectPlaylist( "pair", 0 );
    Run( 1 );
    player->SelectPlaylist( "broken", 0 );
    Run( 3 );
    player->FadeOut();
    player->Update( 2 );
    player->SelectPlaylist( "long", 0 );
    player->Resume();
    EXPECT_EQ( Run( 3 ).GetLeft(), 0.25f );

    player->Detach();
    player->Duck();
    player->Unduck();
    player->HandleInput( MusicPlayerAbstract::Input::StopNow );
    Run( 1 );
    EXPECT_EQ( Run( 1 ).GetLeft(), 0 );
    EXPECT_EQ( reports.TakeAssertions(),
        ( Texts{ "Trying to play invalid music playlist: unknown", "m_audio != nullptr" } ) );
}

} // namespace
