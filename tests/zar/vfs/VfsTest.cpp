#include <zar/vfs/TestArchive.h>

#include <filesystem>
#include <fstream>
#include <future>
#include <thread>

#include <gtest/gtest.h>

#include <support/ReportRecorder.h>
#include <support/TemporaryFolder.h>
#include <vorl/io/MemoryStream.h>
#include <vorl/vfs/DiskArchive.h>
#include <vorl/vfs/VfsStream.h>

using namespace Vorl;

struct VfsTest : testing::Test
{
    VfsTest() { vfs->AddAndWait( VfsMountRequest{ .mounts = { { "data", archive } } } ); }

    std::string Read( const char* path )
    {
        MemoryStream stream;
        vfs->RequestAndWait( path, &stream );
        return { stream.GetData(), std::size_t( stream.GetSize() ) };
    }

    /// Keeps the file system's thread busy until the answer is set.
    std::promise<void> Block()
    {
        std::promise<void> release;
        std::promise<void> blocked;
        vfs->Read( "nothing", nullptr, 0,
            [&blocked, wait = release.get_future().share()]( const VfsReadResult& )
            {
                blocked.set_value();
                wait.wait();
            } );
        blocked.get_future().wait();
        return release;
    }

    /// Lets the archive's next update find a file with another stamp.
    void ChangeNext( const char* name, std::uint64_t stamp )
    {
        archive->reportNext = [this, name, stamp]( VfsArchiveListener& listener )
        {
            const Vector<UtfString> names{ name };
            const Vector<VfsFileMetaData> records{ { archive->table.Find( name )->size, stamp } };
            archive->table.UpdateRecord( name, records[0] );
            listener.FilesAdded( names, records );
        };
    }

    ReportRecorder reports;
    SharedPtr<TestArchive> archive = MakeShared<TestArchive>(
        std::map<std::string, std::string>{ { "data\\a", "some text" }, { "data\\b", "b" } } );
    UniquePtr<Vfs> vfs = MakeUnique<Vfs>();
};

TEST_F( VfsTest, ReadsRangesAndWholeFiles )
{
    char buffer[5] = "----";
    EXPECT_EQ( vfs->ReadAndWait( "data/a", buffer, 4, 5 ), ( VfsReadResult{ { VfsState::Done }, 4 } ) );
    EXPECT_STREQ( buffer, "text" );
    EXPECT_EQ( vfs->ReadAndWait( "data/a", buffer, 4, 8 ).bytesRead, 1 );
    EXPECT_EQ( Read( "data\\a" ), "some text" );

    EXPECT_EQ( vfs->ReadAndWait( "data/none", buffer, 4 ), cVfsNotFound );
    EXPECT_EQ( reports.TakeLines(), Texts{ "No archive to handle request: data\\none" } );
    MemoryStream stream;
    EXPECT_EQ( vfs->RequestAndWait( "data/none", &stream ), cVfsNotFound );
    EXPECT_EQ( vfs->RequestAndWait( "data/a", &stream, 10 ), VfsReadResult{ { VfsState::Done } } );
    EXPECT_EQ( stream.GetSize(), 0 );
    EXPECT_THROW( vfs->ReadAndWait( "data/a", nullptr, 1 ), AbortReported );
}

TEST_F( VfsTest, StreamGrowsFromItsPositionOn )
{
    MemoryStream stream;
    stream.Write( "0123456789", 10 );
    stream.Seek( 0, SeekOrigin::Start );
    vfs->RequestAndWait( "data/a", &stream );
    EXPECT_EQ( std::string( stream.GetData(), stream.GetSize() ), "some text9" );

    stream.Seek( 4, SeekOrigin::Start );
    vfs->RequestAndWait( "data/a", &stream );
    EXPECT_EQ( std::string( stream.GetData(), stream.GetSize() ), "somesome text" );
    EXPECT_EQ( reports.TakeAssertions(), Texts{ "streamStartOffset == 0" } );

    // The file has become shorter than its record.
    archive->files["data\\a"] = "new";
    EXPECT_EQ( Read( "data/a" ), "new" );
}

#ifndef VORL_SYSTEM_HEAP // whose sanitizers end the program
TEST_F( VfsTest, AFileThatThereIsNoMemoryForFailsAlone )
{
    constexpr std::uint64_t cSize = std::uint64_t( 1 ) << 43;
    const TemporaryFolder folder;
    std::ofstream( folder / "sky" );
    std::filesystem::resize_file( folder / "sky", cSize );
    vfs->AddAndWait( VfsMountRequest{ .mounts = { { "disk", MakeShared<DiskArchive>( folder / "" ) } } } );
    archive->table.Insert( "data\\sky", { cSize, 1 } );
    for ( const char* path : { "disk/sky", "data/sky" } )
    {
        MemoryStream stream;
        EXPECT_EQ( vfs->RequestAndWait( path, &stream ).error, VfsError::ReadFailed ) << path;
        EXPECT_EQ( stream.GetSize(), 0 );
    }
    EXPECT_EQ( Read( "data/a" ), "some text" );
}
#endif

TEST_F( VfsTest, FullQueueRefusesOrLetsWait )
{
    std::promise<void> release = Block();
    std::atomic<int> served = 0;
    const auto count = [&]( const VfsReadResult& ) { ++served; };
    for ( int i = 0; i < 128; ++i )
        EXPECT_TRUE( vfs->Read( "data/a", nullptr, 0, count, 0, false ) );
    EXPECT_FALSE( vfs->Read( "data/a", nullptr, 0, count, 0, false ) );
    std::future<std::string> waiting = std::async( std::launch::async, [&] { return Read( "data/b" ); } );
    EXPECT_EQ( waiting.wait_for( std::chrono::milliseconds( 5 ) ), std::future_status::timeout );
    release.set_value();
    EXPECT_EQ( waiting.get(), "b" );
    EXPECT_EQ( served, 128 );
}

TEST_F( VfsTest, CompletionFunctionMayReadAndFillTheQueue )
{
    std::promise<std::string> text;
    int served = 0;
    vfs->Read( "data/b", nullptr, 0,
        [&]( const VfsReadResult& )
        {
            archive->declined = 20;
            const std::string read = Read( "data/a" );
            for ( int i = 0; i < 300; ++i )
                vfs->Read( "data/a", nullptr, 0, [&]( const VfsReadResult& ) { ++served; } );
            text.set_value( read );
        } );
    EXPECT_EQ( text.get_future().get(), "some text" );
    VfsDirView files;
    vfs->AddAndWait( VfsDirViewRequest{ &files } );
    Read( "data/a" );
    EXPECT_EQ( served, 300 );
    EXPECT_EQ( files.GetSize(), 2 );
}

/// Reads when it hears of a file. Meanwhile the archive reports the next change, and another listener leaves.
TEST_F( VfsTest, ListenersHearOneChangeAfterTheOther )
{
    struct ReadingListener : RecordingListener
    {
        void OnFilesModified( VfsNames names, VfsRecords records ) override
        {
            if ( records[0].stamp == 2 )
            {
                test->ChangeNext( "data\\b", 3 );
                test->vfs->RemoveListener( leaving );
                EXPECT_EQ( test->Read( "data/b" ), "b" );
            }
            RecordingListener::OnFilesModified( names, records );
        }

        VfsTest* test;
        VfsListener* leaving;
    };

    RecordingListener leaving;
    ReadingListener reading;
    reading.test = this;
    reading.leaving = &leaving;
    vfs->AddListener( &reading );
    vfs->AddAndWait( VfsAddListenerRequest{ &leaving } );
    vfs->Read( "data/b", nullptr, 0, [&]( const VfsReadResult& ) { ChangeNext( "data\\a", 2 ); } );
    for ( int i = 0; i < 3; ++i )
        Read( "data/a" );
    vfs->AddAndWait( VfsRemoveListenerRequest{ &reading } );
    EXPECT_EQ( reading.events, ( Names{ "*data\\a", "*data\\b" } ) );
    EXPECT_EQ( leaving.events, ( Names{ "*data\\a", "*data\\b" } ) );
}

TEST_F( VfsTest, EndAnswersWhoeverWaits )
{
    // Keeps the thread busy until the end has begun and requests are refused.
    std::promise<void> blocked;
    RecordingListener nobody;
    vfs->Read( "nothing", nullptr, 0,
        [&, vfs = vfs.get()]( const VfsReadResult& )
        {
            blocked.set_value();
            while ( vfs->RemoveListener( &nobody ) )
                std::this_thread::sleep_for( std::chrono::milliseconds( 1 ) );
        } );
    blocked.get_future().wait();

    std::atomic<int> started = 0;
    std::atomic<int> refused = 0;
    const auto count = [&]( const VfsReadResult& result ) { refused += result == cVfsNotFound; };
    int queued = 0;
    while ( queued < 100 && vfs->Read( "data/a", nullptr, 0, count, 0, false ) )
        ++queued;
    // Some of these wait in the queue, the others for a place in it.
    std::vector<std::thread> readers;
    for ( int i = 0; i < 40; ++i )
        readers.emplace_back(
            [&, vfs = vfs.get()]
            {
                char byte;
                ++started;
                count( vfs->ReadAndWait( "data/a", &byte, 1 ) );
            } );
    while ( started < 40 )
        std::this_thread::yield();
    std::this_thread::sleep_for( std::chrono::milliseconds( 50 ) );
    vfs.reset();
    for ( std::thread& reader : readers )
        reader.join();
    EXPECT_EQ( refused, queued + 40 );
}

/// An archive has taken a read when the end begins, and answers it with its next update.
TEST_F( VfsTest, EndWaitsForWhatArchivesAreAt )
{
    struct LateArchive : TestArchive
    {
        using TestArchive::TestArchive;

        bool Read( UtfStringView path, ArrayView<char> buffer, std::uint64_t offset,
            const VfsReadCallback& callback ) override
        {
            taken.set_value();
            while ( vfs->RemoveListener( &nobody ) )
                std::this_thread::sleep_for( std::chrono::milliseconds( 1 ) );
            return TestArchive::Read( path, buffer, offset, callback );
        }

        Vfs* vfs;
        std::promise<void> taken;
        RecordingListener nobody;
    };

    const auto late = MakeShared<LateArchive>( std::map<std::string, std::string>{ { "late", "text" } } );
    late->vfs = vfs.get();
    vfs->AddAndWait( VfsMountRequest{ .mounts = { { "", late } } } );
    char text[5] = "";
    std::future<VfsReadResult> result = std::async(
        std::launch::async, [&, vfs = vfs.get()] { return vfs->ReadAndWait( "late", text, 4 ); } );
    late->taken.get_future().wait();
    vfs.reset();
    EXPECT_EQ( result.get().bytesRead, 4 );
    EXPECT_STREQ( text, "text" );
}

TEST_F( VfsTest, SnapshotsStayAsTheyWere )
{
    const SharedPtr<const VfsDirView> before = vfs->GetDirectoryStructure();
    vfs->AddAndWait( VfsMountRequest{
        .mounts = {
            { "", MakeShared<TestArchive>( std::map<std::string, std::string>{ { "more", "" } } ) } } } );
    EXPECT_EQ( before->GetSize(), 2 );
    EXPECT_EQ( vfs->GetDirectoryStructure()->GetSize(), 3 );

    vfs->RemoveListener( nullptr );
    EXPECT_EQ( reports.TakeAssertions(), Texts{ "listener != nullptr" } );
}

TEST_F( VfsTest, StreamReadsPieceByPiece )
{
    VfsStream stream( vfs.get(), "data/a" );
    char text[10] = "";
    EXPECT_EQ( stream.Read( text, 5 ), 5 );
    EXPECT_EQ( stream.Read( text + 5, 5 ), 4 );
    EXPECT_STREQ( text, "some text" );
    EXPECT_EQ( stream.Seek( 100, SeekOrigin::End ), 9 );
    EXPECT_EQ( stream.Read( text, 1 ), 0 );
    EXPECT_EQ( stream.Seek( -20, SeekOrigin::Current ), 0 );

    VfsStream missing( vfs.get(), "data/none" );
    EXPECT_EQ( missing.Seek( 0, SeekOrigin::End ), 0 );
    EXPECT_EQ( missing.Read( text, 1 ), 0 );
    EXPECT_EQ( reports.TakeAssertions(), Texts{ "Unable to read data\\none" } );
}
