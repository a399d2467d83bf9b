#include "SoundFiles.h"

#include <random>

#include <gmock/gmock.h>

#include <support/ReportRecorder.h>
#include <vorl/data/PTree.h>
#include <vorl/io/RamStream.h>
#include <vorl/sound/detail/AudioBuffer.h>
#include <vorl/sound/detail/AudioFileOgg.h>
#include <vorl/sound/detail/AudioFileWav.h>
#include <vorl/sound/detail/synth/AmplitudeEnvelope.h>

using namespace SoundFiles;
using namespace Vorl;

namespace
{

constexpr AudioFormat cMono{ 1000, AudioFormat::cPcm, 16, 1 };

SharedPtr<SeekableStream> ToStream( const std::string& bytes )
{
    MemoryStream memory;
    memory.Write( bytes.data(), std::int64_t( bytes.size() ) );
    return MakeShared<RamStream>( std::move( memory ) );
}

std::string ReadAll( AudioFile& file )
{
    std::string bytes( std::size_t( file.GetSize() + 8 ), '\0' );
    bytes.resize( std::size_t( file.Read( bytes.data(), std::int64_t( bytes.size() ) ) ) );
    return bytes;
}

TEST( AudioFiles, WavFilesGiveTheWholeFramesOfTheirData )
{
    const std::string format = Chunk( "fmt ", Format() ), data = Chunk( "data", "abcdef" );
    const std::string extension = Bytes( std::uint16_t( 22 ), std::uint16_t( 16 ), 4 );
    const std::pair<std::string, std::string> cases[] = {
        { format + data + Chunk( "LIST", "more" ), "abcdef" },
        { data + format, "abcdef" },
        { format + Chunk( "LIST", "odd" ) + '\0' + data, "abcdef" },
        { format + Chunk( "LIST", "odd" ) + ' ' + data, "abcdef" },
        { format + Chunk( "LIST", "odd" ) + data, "abcdef" },
        { Chunk( "fmt ", Format( 1, cRate, 16, 0xFFFE ) + extension + '\1' + std::string( 15, '\0' ) ) + data,
            "abcdef" },
        { Chunk( "fmt ", Format( 1, cRate, 16, 0xFFFE ) + extension + '\3' + std::string( 15, '\0' ) ) + data,
            "" },
        { Chunk( "fmt ", Format( 2 ) ) + data, "abcd" },
        { format + "data" + Bytes( 0xFFFFFFFFu ) + "abcde", "abcd" },
        { format + "LIST" + Bytes( 0xFFFFFFF8u ) + data, "" },
        { Chunk( "fmt ", Format( 0 ) ) + data, "" },
        { Chunk( "fmt ", Format( 1, 0 ) ) + data, "" },
        { Chunk( "fmt ", Format( 1, cRate, 24 ) ) + data, "" },
        { Chunk( "fmt ", Format( 1, cRate, 32, 3 ) ) + data, "" },
        { format, "" },
    };
    const ReportRecorder reports;
    for ( const auto& [chunks, sound] : cases )
    {
        AudioFileWav file( ToStream( Riff( chunks ) ) );
        EXPECT_EQ( ReadAll( file ), sound ) << testing::PrintToString( chunks );
        EXPECT_EQ( file.GetMetadata() != nullptr, !sound.empty() );
    }
}

TEST( AudioFiles, AreKnownByTheirEndings )
{
    ReportRecorder reports;
    for ( const auto& [name, format] :
        { std::pair( "hit.wav", FILE_FORMAT_WAV ), { "HIT.WAV", FILE_FORMAT_WAV },
            { "SONG.Ogg", FILE_FORMAT_OGG }, { "song.mp3", FILE_FORMAT_UNKNOWN } } )
        EXPECT_EQ( GetFileFormat( name ), format ) << name;
    EXPECT_EQ( reports.TakeAssertions(), Texts{ "Error: Unsupported audio file extension: .mp3" } );
}

TEST( AudioFiles, OnesOfAnotherFormatAreToldByItsName )
{
    for ( const auto& [tag, name] : { std::pair( 2, "ADPCM" ), { 3, "floats" }, { 7, "mu-law" } } )
    {
        ReportRecorder reports;
        AudioFileWav file(
            ToStream( Riff( Chunk( "fmt ", Format( 1, cRate, 16, std::uint16_t( tag ) ) ) ) ) );
        EXPECT_THAT( reports.TakeLines().at( 0 ), testing::HasSubstr( name ) );
    }
}

TEST( AudioFiles, StoredMetadataOpensTheFileAgain )
{
    const std::string bytes = MakeWav( { 1, 2, 3, 4 }, 2, 22050 );
    PTree tree;
    AudioFileWav( ToStream( bytes ) ).GetMetadata()->Save( tree );
    EXPECT_EQ( tree.Get( "audioOffset", 0 ), 44 );

    const auto loaded = MakeShared<WavFileMetadata>();
    loaded->Load( tree );
    AudioFileWav file( ToStream( bytes ), loaded );
    EXPECT_EQ( file.GetFormat(), ( AudioFormat{ 22050, AudioFormat::cPcm, 16, 2 } ) );
    EXPECT_EQ( ReadAll( file ), bytes.substr( 44 ) );
}

TEST( AudioFiles, OggFilesCountInBytes )
{
    ReportRecorder reports;
    AudioFileOgg file( ToStream( MakeOgg( Tone( 440, 11025, 44100 ), 2, 44100 ) ) );
    EXPECT_EQ( file.GetSize(), 44100 );
    EXPECT_FLOAT_EQ( file.GetPlayTime(), 0.25f );
    const std::string whole = ReadAll( file );
    EXPECT_TRUE( file.IsEnd() );

    EXPECT_EQ( file.Seek( 4000, SeekOrigin::Start ), 0 );
    EXPECT_EQ( file.Tell(), 4000 );
    EXPECT_TRUE( ReadAll( file ) == whole.substr( 4000 ) );
    EXPECT_EQ( file.Seek( 80000, SeekOrigin::Start ), -1 );
    EXPECT_EQ( reports.TakeAssertions().size(), 1u );
}

TEST( AudioFiles, DamagedFilesNeverGiveMoreThanTheyHave )
{
    ReportRecorder reports;
    std::mt19937 random( 1 );
    const auto damage = [&]<class File>( std::type_identity<File>, const std::string& original, int rounds )
    {
        while ( rounds-- )
        {
            std::string bytes = original.substr( 0, original.size() - random() % 12 );
            for ( int i = 0; i < 2; ++i )
                bytes[random() % bytes.size()] = char( random() );
            File file( ToStream( bytes ) );
            ASSERT_LE( file.GetSize(), 20000 );
            ASSERT_LE( std::int64_t( ReadAll( file ).size() ), file.GetSize() + 8 );
        }
    };
    damage( std::type_identity<AudioFileWav>(), MakeWav( Tone( 440, 10 ) ), 500 );
    damage( std::type_identity<AudioFileOgg>(), MakeOgg( Tone( 440, 4800 ) ), 30 );
    reports.TakeAssertions();
}

TEST( AudioFiles, OggFilesWithSenselessCodebooksAreRefusedOrSilent )
{
    ReportRecorder reports;
    // The first codebook's mark, dimension, and number of entries.
    const std::string original = MakeOgg( Tone( 440, 4800 ) );
    const std::size_t codebook = original.find( "BCV\1" );
    const auto open = [&]( std::size_t at, char byte )
    {
        std::string bytes = original;
        bytes[codebook + at] = byte;
        const std::size_t page = bytes.rfind( "OggS", codebook );
        const std::size_t header = 27 + std::uint8_t( bytes[page + 26] );
        const std::size_t end = bytes.find( "OggS", codebook );
        auto* const data = reinterpret_cast<unsigned char*>( bytes.data() );
        ogg_page whole{ data + page, long( header ), data + page + header, long( end - page - header ) };
        ogg_page_checksum_set( &whole );
        return MakeUnique<AudioFileOgg>( ToStream( bytes ) );
    };
    EXPECT_TRUE( open( 0, 'B' )->GetMetadata() );
    EXPECT_FALSE( open( 3, 0 )->GetMetadata() );
    EXPECT_THAT( reports.TakeAssertions(), testing::ElementsAre( testing::HasSubstr( "codebook" ) ) );

    // Lengths that fit no code are found when the sound is decoded.
    const auto silent = open( 9, 0 );
    EXPECT_EQ( ReadAll( *silent ), "" );
    EXPECT_EQ( silent->Seek( 400, SeekOrigin::Start ), -1 );
    reports.TakeAssertions();
}

TEST( AudioBuffers, MixingClampsAndStaysInside )
{
    ReportRecorder reports;
    AudioBuffer buffer( cMono, 8 );
    buffer.FillWithSilence();
    buffer.SetSample( 1, 0.9f );
    buffer.SetSample( 2, -0.9f );
    AudioFileWav file( ToStream( MakeWav( { 30000, -30000, 5, 6 } ) ) );
    EXPECT_EQ( buffer.MixWav( 1, file ), 3 );
    EXPECT_EQ(
        std::string( buffer.GetData(), buffer.GetData() + 8 ), Bytes( Samples{ 0, 32767, -32768, 5 } ) );

    buffer.SetSample( 4, 1 );
    EXPECT_EQ( buffer.MixWav( 5, file ), 0 );
    EXPECT_EQ( buffer.GetFrameCountForSeconds( -1 ) + buffer.GetFrameCountForSeconds( INFINITY ), 0 );
    EXPECT_EQ( reports.TakeAssertions().size(), 4u );
}

TEST( AudioBuffers, EightBitsAreSilentInTheMiddleAndNotTakenForSixteen )
{
    ReportRecorder reports;
    AudioBuffer buffer( { 1000, AudioFormat::cPcm, 8, 1 }, 3 );
    buffer.FillWithSilence();
    buffer.SetSample( 2, 1 );
    AmplitudeEnvelope envelope;
    envelope.SetParameter( "amp_env_enabled", 1 );
    envelope.SetParameter( "amp_env_attack", 1 );
    envelope.Apply( buffer );
    EXPECT_EQ( std::string( buffer.GetData(), buffer.GetData() + 3 ), "\x80\x80\x80" );
    EXPECT_EQ( reports.TakeAssertions(),
        ( Texts{ "m_format.bitdepth == 16", "Error: invalid channels count, sorry... " } ) );
}

TEST( AudioBuffers, AnEnvelopeEndsItsAttackAndIsHeardToTheEndOfItsRelease )
{
    AmplitudeEnvelope envelope;
    envelope.SetParameter( "amp_env_enabled", 0.5f );
    envelope.SetParameter( "amp_env_attack", 0.0081f );
    envelope.SetParameter( "amp_env_release", 0.0021f );
    std::vector<float> eighths;
    for ( int round = 0; round < 2; ++round )
    {
        AudioBuffer buffer( cMono, 12 );
        buffer.Fill( *ToStream( Bytes( Samples( 6, 16384 ) ) ) );
        envelope.Apply( buffer );
        envelope.Release();
        for ( int frame = 0; frame < 6; ++frame )
            eighths.push_back( buffer.GetSample( frame ) * 16 );
    }
    EXPECT_THAT( eighths, testing::ElementsAre( 0, 1, 2, 3, 4, 5, 6, 7, 8, 4, 0, 0 ) );
    EXPECT_TRUE( envelope.IsOver() );
}

} // namespace
