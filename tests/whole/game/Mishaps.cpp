#include "Session.h"

#include <csignal>
#include <map>

#include <sys/resource.h>

#include <platform/xaudio2/Host.h>
#include <platform/xaudio2/XAudio2.h>
#include <support/LocalChatServer.h>
#include <support/WholeFiles.h>
#include <vorl/gui/text/Dictionary.h>
#include <vorl/io/Path.h>
#include <vorl/platform/UserFolder.h>
#include <vorl/user/BackEnds.h>
#include <vorl/user/UserServices.h>
#include <vorl/user/win32/GameStreamingTwitchWin32.h>

using namespace Vorl;
using namespace Pads;
using namespace testing;

namespace
{

/// While it lives, the chat of every application is with this server.
class OwnChatServer : public LocalChatServer
{
public:
    OwnChatServer()
    {
        Listen();
        s_port = GetPort();
        m_factory = []( const UtfString& ) -> UniquePtr<GameStreaming> {
            return MakeUnique<GameStreamingTwitchWin32>( ChatServer{ "127.0.0.1", s_port } );
        };
    }

    ~OwnChatServer() { m_factory = m_original; }

private:
    static inline std::uint16_t s_port;
    UserServiceFactory<GameStreaming>& m_factory =
        g_userServiceFactories<GameStreaming>[int( UserPlatform::Any )];
    const UserServiceFactory<GameStreaming> m_original = m_factory;
};

/// While it lives, no file takes more than a few bytes. Like a full disk, that shows only when writing.
class FullDisk
{
public:
    FullDisk()
    {
        getrlimit( RLIMIT_FSIZE, &m_original );
        const rlimit limit{ 16, m_original.rlim_max };
        setrlimit( RLIMIT_FSIZE, &limit );
    }

    ~FullDisk()
    {
        setrlimit( RLIMIT_FSIZE, &m_original );
        std::signal( SIGXFSZ, m_handler );
    }

private:
    void ( *const m_handler )( int ) = std::signal( SIGXFSZ, SIG_IGN );
    rlimit m_original;
};

/// All in the user's folder but the log, by name.
std::map<std::string, std::string> ReadUserFiles()
{
    std::map<std::string, std::string> files;
    for ( const auto& file :
        std::filesystem::directory_iterator( ToSystemPath( GetUserFolderPath() ).c_str() ) )
        if ( file.path().string().find( ".kvp" ) != std::string::npos )
            files[file.path().filename()] = ReadWholeFile( file );
    return files;
}

} // namespace

TEST_P( WholeGame, ItGoesOnWithoutItsSoundDevice )
{
    Play(
        []( Session& game )
        {
            game.Play();
            ASSERT_TRUE( game.WaitUntil( [&] { return game.Listen( 1 )[1] > 0; } ) );
            game.Press( XINPUT_GAMEPAD_A );
            XAudio2::GetHost().LoseDevice( XAudio2::XAUDIO2_E_DEVICE_INVALIDATED );
            const std::size_t voices = XAudio2::GetHost().GetVoiceCount();
            for ( int shot = 0; shot < 10; ++shot )
                game.Press( XINPUT_GAMEPAD_A );
            EXPECT_THAT( game.Listen( 5 ), Each( 0 ) );
            game.Wait( Session::cFramesPerSecond ); // a shot is shorter
            EXPECT_LE( XAudio2::GetHost().GetVoiceCount(), voices );
            EXPECT_TRUE( game.WalkTo( -3, 1 ) );
            EXPECT_TRUE( game.Save() );
        } );
}

TEST_P( WholeGame, ThePlayerStopsWhenThePadIsPulledOutAndGoesOnWhenItIsBack )
{
    Play(
        []( Session& game )
        {
            game.Play();
            game.Wait( 25 );
            const Entity player = game.FindNamed( "player" );
            const auto isMoving = [&]
            {
                const float before = game.GetPosition( player ).z;
                game.Wait( 5 );
                return std::abs( game.GetPosition( player ).z - before ) > 0.01f;
            };
            Session::GetPad().state.sticks[0].x = -32767;
            Session::GetPad().state.buttons = XINPUT_GAMEPAD_A;
            EXPECT_TRUE( isMoving() );
            GetHost().UnplugXInput( 0 );
            game.Wait( 2 );
            EXPECT_FALSE( isMoving() );
            const std::size_t shots = game.FindAll( "impact" ).size();

            GetHost().PlugXInput( 0 );
            game.Wait( 2 );
            game.Press( XINPUT_GAMEPAD_A );
            EXPECT_THAT( game.FindAll( "impact" ), SizeIs( shots + 1 ) )
                << "the button was down when the pad went";
            EXPECT_TRUE( game.WalkTo( -4, 0 ) );
        } );
}

TEST_P( WholeGame, ItGoesOnWhenTheChatServerHangsUp )
{
    OwnChatServer server;
    options.chat = { "yard", "oauth:secret" };
    Play(
        [&]( Session& game )
        {
            GameStreaming& chat = GetUserServices().GetService<GameStreaming>();
            game.Play();
            server.Accept();
            EXPECT_THAT( ( Texts{ server.ReadLine(), server.ReadLine(), server.ReadLine() } ),
                Contains( "JOIN #yard" ) );
            server.Send( ":yard!yard@host JOIN #yard\r\n" );
            ASSERT_TRUE( Eventually( [&] { return chat.GetState() == StreamingState::Connected; } ) );
            game.Wait( 5 );

            server.HangUp();
            EXPECT_TRUE( game.WaitUntil( [&] { return chat.GetState() == StreamingState::Stopped; } ) );
            EXPECT_EQ( chat.GetError(), StreamingError::Network );
            chat.AnnounceResult( "to nobody" );
            EXPECT_TRUE( game.WalkTo( -3, 1 ) );
        } );
    EXPECT_THAT( reports.TakeLines(), Each( Not( HasSubstr( "secret" ) ) ) );
}

TEST_P( WholeGame, AFullDiskLeavesTheProfileAndTheSavedGameWhole )
{
    Play(
        [&]( Session& game )
        {
            game.SignIn();
            game.ChangeLanguage();
            game.Play();
            ASSERT_TRUE( game.WalkTo( -3, 1 ) && game.Save() );
            const auto files = ReadUserFiles();
            ASSERT_THAT( files, ElementsAre( Key( "profile.kvp" ), Key( "saved_game.kvp" ) ) );
            {
                const FullDisk full;
                game.WalkTo( -4, 0 );
                game.ChangeLanguage();
                game.Press( XINPUT_GAMEPAD_Y );
            }
            EXPECT_THAT(
                reports.TakeAssertions(), ElementsAre( HasSubstr( "profile.kvp\" cannot be written" ),
                                              HasSubstr( "saved_game.kvp\" cannot be written" ) ) );
            EXPECT_TRUE( ReadUserFiles() == files );
            EXPECT_TRUE( game.WalkTo( -4, -1 ) );
        } );
    Play(
        []( Session& game )
        {
            game.SignIn();
            EXPECT_EQ( g_languages.Get(), "german" );
            game.Resume();
            game.Wait( 1 );
            EXPECT_NEAR( game.GetPosition( game.FindNamed( "player" ) ).z, 1, 0.2f );
        } );
}

TEST_P( WholeGame, AProfileWithAnUnknownLanguageIsReported )
{
    Play(
        [&]( Session& game )
        {
            g_languages.SetValue( "latin" );
            Yard::Profile( "Player" ).Save();
            g_languages.SetValue( "german" );
            game.SignIn();
            EXPECT_THAT( reports.TakeAssertions(), ElementsAre( HasSubstr( "latin" ) ) );
            EXPECT_EQ( g_languages.Get(), "german" );
        } );
}

TEST_P( WholeGame, ItGoesOnWhenATorchIsTurnedByNoNumber )
{
    Play(
        []( Session& game )
        {
            game.Play();
            ASSERT_TRUE( game.IsDrawn( "PaintSpark" ) );
            for ( const float turn : { NAN, 1e30f } )
            {
                Math::Transform place;
                place.orientation.y = turn;
                game.GetWorld().SetWorldTransform( game.FindNamed( "torch" ), place );
                game.Wait( 10 );
            }
            EXPECT_TRUE( game.WalkTo( -3, 1 ) );
        } );
    EXPECT_THAT( reports.TakeAssertions(), Each( HasSubstr( "m_orient.Norm()" ) ) );
}

TEST_P( WholeGame, WithoutItsDataItSaysSoAndFails )
{
    std::filesystem::remove_all( data );
    exitCode = EXIT_FAILURE;
    Play( []( Session& ) {} );
    EXPECT_THAT( reports.TakeAssertions(), ElementsAre( HasSubstr( "unable to mount: " + data ),
                                               HasSubstr( "'menu', but it does NOT exist" ) ) );
}

TEST_P( WholeGame, TheMenuStaysUntilABrokenLevelIsMended )
{
    const std::string door = data + "blueprints/door.blueprint", whole = ReadWholeFile( door );
    WriteWholeFile( door, "{" );
    Play(
        [&]( Session& game )
        {
            game.Press( XINPUT_GAMEPAD_A );
            EXPECT_THAT( reports.TakeAssertions(), Contains( HasSubstr( "blueprints/door.blueprint" ) ) );
            WriteWholeFile( door, whole );
            EXPECT_TRUE( game.WaitUntil(
                [&]
                {
                    game.Press( XINPUT_GAMEPAD_A );
                    return game.FindNamed( "player" ).IsValid();
                } ) );
        } );
}
