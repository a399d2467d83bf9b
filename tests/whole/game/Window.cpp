// The game draws on a thread of its own while its window changes and its files are edited, broken and mended.

#include "Session.h"

#include <iostream>
#include <random>

#include <platform/gpu/Machine.h>
#include <platform/gpu/Presentation.h>
#include <platform/win32/Host.h>
#include <support/WholeFiles.h>

using namespace Vorl;
using namespace std::chrono_literals;

namespace
{

constexpr const char* cEdited[] = { "materials/yard.material", "materials/surfaces.program",
    "materials/paint.hlsl", "materials/place.hlsl", "materials/noise.png", "models/crate.mesh",
    "models/reed.mesh", "films/stripes.ogv" };

/// What a user can do to a window, and a program to its own.
void ChangeWindow( Session& game, std::mt19937& chance )
{
    const Win32::HWND window = game.GetWindow().handle;
    const int width = 200 + int( chance() % 200 );
    const int height = 100 + int( chance() % 100 );
    switch ( chance() % 7 )
    {
    case 0:
        Win32::ShowWindow( window, Win32::SW_FORCEMINIMIZE );
        break;
    case 1:
        Win32::SetFocus( nullptr );
        break;
    case 2:
        game.GetRenderWindow().resize( width, height, true, false );
        break;
    case 3:
        game.GetRenderWindow().resize( width, height, false, chance() % 2 );
        break;
    case 4:
        Win32::ShowWindow( window, Win32::SW_RESTORE );
        Win32::SetFocus( window );
        break;
    default:
        Win32::SetWindowPos( window, nullptr, 0, 0, width, height, 0 );
    }
}

void DisturbPicture( WholeGame& test, std::chrono::seconds duration )
{
    const int seed = testing::UnitTest::GetInstance()->random_seed();
    std::cout << "The same again with --gtest_random_seed=" << seed << std::endl;
    std::mt19937 chance( seed );
    test.options.drawsOnOwnThread = test.draws = true;
    test.Play(
        [&]( Session& game )
        {
            {
                Win32::Host& host = Win32::GetHost();
                const std::lock_guard lock( host.mutex );
                host.monitors[0].area = { 0, 0, 480, 270 }; // a whole picture takes the software GPU long
            }
            game.Play();
            game.Wait( 25 );
            std::map<std::string, std::string> whole;
            for ( const char* file : cEdited )
                whole[file] = ReadWholeFile( test.data + file );

            const auto end = std::chrono::steady_clock::now() + duration;
            while ( std::chrono::steady_clock::now() < end )
            {
                ChangeWindow( game, chance );
                const std::string file = cEdited[chance() % std::size( cEdited )];
                const std::string& bytes = whole[file];
                WriteWholeFile(
                    test.data + file, chance() % 2 ? bytes : bytes.substr( 0, chance() % bytes.size() ) );
                game.Wait( int( chance() % 5 ) );
                // Each broken file is reported, and nothing else is but how slow a busy machine draws.
                constexpr const char* cExpected[] = { "shader", "is broken", "syntax error", "material",
                    "video", "waits for its last picture" };
                for ( const std::string& report : test.reports.TakeAssertions() )
                    EXPECT_TRUE( std::ranges::any_of(
                        cExpected, [&]( const char* part ) { return report.find( part ) != report.npos; } ) )
                        << report;
                test.reports.TakeLines();
            }

            for ( const auto& [file, bytes] : whole )
                WriteWholeFile( test.data + file, bytes );
            Win32::ShowWindow( game.GetWindow().handle, Win32::SW_RESTORE );
            Win32::SetFocus( game.GetWindow().handle );
            game.GetRenderWindow().resize( 160, 90, false, false );
            EXPECT_TRUE( game.IsDrawn( "Paint" ) );
            EXPECT_TRUE( game.WaitUntil( [&] { return game.GetDesc().m_displaySize.width == 160; } ) );
        } );
    test.reports.TakeAssertions();
}

/// How many of a hundred points look different at a glance.
int GetDifference( Win32::Bitmap& one, Win32::Bitmap& other )
{
    int differing = 0;
    for ( int y = 0; y < one.height; ++y )
        for ( int x = 0; x < one.width; ++x )
        {
            const auto isFar = [a = one.At( x, y ), b = other.At( x, y )]( int shift )
            { return std::abs( int( a >> shift & 0xFF ) - int( b >> shift & 0xFF ) ) > 25; };
            differing += isFar( 0 ) || isFar( 8 ) || isFar( 16 );
        }
    return differing * 100 / ( one.width * one.height );
}

} // namespace

TEST_P( WholeGame, ItsPictureStaysAsItIsWhenAllItsFilesAreBroken )
{
    options.drawsOnOwnThread = false;
    draws = true;
    Play(
        [&]( Session& game )
        {
            const auto see = [&]
            {
                game.Wait( 10 );
                Gpu::GetMachine().Finish();
                return Gpu::ReadWindow( game.GetWindow().handle );
            };
            Win32::Bitmap menu = see();
            game.Play();
            game.Wait( Session::cFramesPerSecond );
            Win32::Bitmap whole = see();
            EXPECT_GT( GetDifference( menu, whole ), 50 );
            for ( const char* file : cEdited )
            {
                const std::string bytes = ReadWholeFile( data + file );
                WriteWholeFile( data + file, bytes.substr( 0, bytes.size() / 2 ) );
                EXPECT_TRUE( game.WaitUntil( [&] { return !reports.TakeAssertions().empty(); } ) ) << file;
                game.Wait( 10 ); // a file may hold several things, of which each is reported
                reports.TakeAssertions();
            }
            Win32::Bitmap broken = see();
            EXPECT_LT( GetDifference( broken, whole ), 10 ); // flames and films move
        } );
    reports.TakeAssertions();
}

TEST_P( WholeGame, ItsPictureOutlastsChangesOfTheWindowAndBrokenFiles )
{
    DisturbPicture( *this, 5s );
}

TEST_P( WholeGame, DISABLED_ItsPictureOutlastsTenMinutesOfThem )
{
    DisturbPicture( *this, 10min );
}
