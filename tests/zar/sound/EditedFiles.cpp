#include "SoundTest.h"

using namespace Vorl;

namespace
{

using EditedFiles = SoundTest;

TEST_F( EditedFiles, ALoopEndsAndTheNextPlayHasTheNewFormatAndLength )
{
    Samples both;
    for ( const std::int16_t sample : Tone( 1000, 12000 ) )
        both.insert( both.end(), 2, sample );
    const std::string narrow = MakeWav( Samples( 24000, 1000 ), 1, 24000 ), wide = MakeWav( both, 2 );
    const SharedPtr<SoundDef> sounds[] = {
        Define( "stream.wav", narrow, true ), Define( "whole.wav", narrow ) };
    Open();
    for ( const auto& sound : sounds )
    {
        sound->looped = true;
        const SoundPlayId id = library->Play( sound );
        Run( 2 );
        EXPECT_NEAR( Run( 1 ).GetLeft(), 1000 / 32768.0f, 1e-4f );
        Write( sound->PickEntry().c_str(), wide );
        ASSERT_TRUE( RunUntil( [&] { return IsOver( id ); } ) );
        Run( 2 );

        sound->looped = false;
        library->Play( sound );
        Run( 1 );
        EXPECT_NEAR( Run( 20 ).GetHertz(), 1000, 5 );
        EXPECT_GT( Run( 7 ).GetLeft(), 0 );
        EXPECT_EQ( Run( 5 ).GetSounding().size(), 0u );
    }
}

TEST_F( EditedFiles, OneThatCannotBeReadIsToldOnceAndPlaysWhenItCan )
{
    const std::string sound = MakeWav( Samples( 1000, 1000 ) );
    const SharedPtr<SoundDef> sounds[] = { Define( "text.wav", "none", true ), Define( "prose.wav", "none" ),
        Define( "cut.ogg", MakeOgg( Tone( 440, 4800 ) ).substr( 0, 60 ), true ) };
    Open( true );
    const auto play = [&]
    {
        for ( const auto& definition : sounds )
        {
            library->Precache( definition );
            library->Play( definition );
        }
        Run( 1 );
    };
    play();
    std::this_thread::sleep_for( std::chrono::milliseconds( 100 ) ); // the worker may still be telling
    const Texts lines = reports.TakeLines();
    for ( const char* name : { "text.wav", "prose.wav", "cut.ogg" } )
        EXPECT_EQ( std::ranges::count( lines, std::string( "Error: Unable to open: " ) + name ), 1 ) << name;
    for ( int i = 0; i < 20; ++i )
        play();
    EXPECT_EQ( reports.TakeLines(), Texts() );

    Write( "text.wav", sound );
    EXPECT_TRUE( RunUntil( [&] { return library->Play( sounds[0] ), Run( 2 ).GetLeft() > 0; } ) );
    reports.TakeAssertions();
}

TEST_F( EditedFiles, AnOggIsHeardOnceItHasBeenWritten )
{
    const SharedPtr<SoundDef> sound = Define( "late.ogg", "" );
    Open();
    std::ofstream file( folder / "late.ogg" );
    file << MakeOgg( Tone( 440, 4800 ) ) << std::flush;
    library->Play( sound );
    EXPECT_EQ( Run( 2 ).GetLeft(), 0 );
    file.close();
    EXPECT_TRUE( RunUntil( [&] { return library->Play( sound ), Run( 2 ).GetLeft() > 0; } ) );
}

} // namespace
