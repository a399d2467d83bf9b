#include <zar/vfs/TestArchive.h>

#include <filesystem>
#include <fstream>
#include <thread>

#include <gmock/gmock.h>
#include <linux/filter.h>
#include <linux/seccomp.h>
#include <sys/fsuid.h>
#include <sys/prctl.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <support/ReportRecorder.h>
#include <support/TemporaryFolder.h>
#include <vorl/io/MemoryStream.h>
#include <vorl/vfs/DiskArchive.h>

using namespace Vorl;

struct DiskArchiveTest : testing::Test
{
    DiskArchiveTest()
    {
        std::filesystem::create_directories( folder / "data/sub" );
        Write( "outside", "secret" );
        Write( "data/a.txt", "a" );
        Write( "data/sub/b.txt", "some text" );
        std::filesystem::create_symlink( folder / "outside", folder / "data/link" );
        std::filesystem::create_directory_symlink( folder / "data/sub", folder / "data/links" );
        vfs.AddListener( &listener );
        vfs.AddAndWait(
            VfsMountRequest{ .mounts = { { "game", MakeShared<DiskArchive>( folder / "data" ) } } } );
    }

    void Write( const char* path, const char* text ) { std::ofstream( folder / path ) << text; }

    std::string Read( const char* path )
    {
        MemoryStream stream;
        vfs.RequestAndWait( path, &stream );
        return { stream.GetData(), std::size_t( stream.GetSize() ) };
    }

    /// What the listener has heard until it hears of a certain event, in an order of names.
    Names WaitFor( const std::string& last )
    {
        Names events;
        for ( int tries = 0; tries < 2000 && std::ranges::find( events, last ) == events.end(); ++tries )
        {
            std::this_thread::sleep_for( std::chrono::milliseconds( 1 ) );
            vfs.Read( "none", nullptr, 0,
                [&]( const VfsReadResult& )
                { std::ranges::copy( listener.Take(), std::back_inserter( events ) ); } );
            VfsDirView files;
            vfs.AddAndWait( VfsDirViewRequest{ &files } );
        }
        std::erase_if( events, []( const std::string& event ) { return event == "<" || event == ">"; } );
        std::ranges::sort( events );
        return events;
    }

    TemporaryFolder folder;
    ReportRecorder reports;
    RecordingListener listener;
    Vfs vfs;
};

TEST_F( DiskArchiveTest, ListsItsFilesBelowTheMountPath )
{
    EXPECT_EQ( WaitFor( "+game\\sub\\b.txt" ), ( Names{ "+game\\a.txt", "+game\\sub\\b.txt" } ) );
    EXPECT_EQ( vfs.GetDirectoryStructure()->Find( "game/sub/b.txt" )->size, 9 );
    EXPECT_EQ( Read( "game/sub/b.txt" ), "some text" );
}

TEST_F( DiskArchiveTest, NothingLeavesTheFolder )
{
    for ( const char* path : { "game/../outside", "game/link", "game/links/b.txt", "outside", "a.txt" } )
        EXPECT_EQ( Read( path ), "" ) << path;

    // A link takes a file's or a folder's place behind the archive's back.
    std::filesystem::rename( folder / "data/sub", folder / "sub" );
    std::filesystem::create_directory_symlink( folder / "sub", folder / "data/sub" );
    EXPECT_EQ( Read( "game/sub/b.txt" ), "" );
    std::filesystem::remove( folder / "data/a.txt" );
    std::filesystem::create_symlink( folder / "outside", folder / "data/a.txt" );
    EXPECT_EQ( Read( "game/a.txt" ), "" );

    // Nobody writes to the pipe, and nobody waits for that.
    std::filesystem::remove( folder / "data/a.txt" );
    ASSERT_EQ( mkfifo( ( folder / "data/a.txt" ).c_str(), 0600 ), 0 );
    EXPECT_EQ( Read( "game/a.txt" ), "" );
}

/// Lets the calling thread live on a system that does not know "openat2".
void ForgetOpenat2()
{
    sock_filter code[] = {
        BPF_STMT( BPF_LD | BPF_W | BPF_ABS, offsetof( seccomp_data, nr ) ),
        BPF_JUMP( BPF_JMP | BPF_JEQ | BPF_K, SYS_openat2, 0, 1 ),
        BPF_STMT( BPF_RET | BPF_K, SECCOMP_RET_ERRNO | ENOSYS ),
        BPF_STMT( BPF_RET | BPF_K, SECCOMP_RET_ALLOW ),
    };
    const sock_fprog program{ std::size( code ), code };
    ASSERT_EQ( prctl( PR_SET_NO_NEW_PRIVS, 1, 0, 0, 0 ), 0 );
    ASSERT_EQ( prctl( PR_SET_SECCOMP, SECCOMP_MODE_FILTER, &program ), 0 );
    ASSERT_EQ( syscall( SYS_openat2, 0, nullptr, nullptr, 0 ), -1 );
    ASSERT_EQ( errno, ENOSYS );
}

TEST_F( DiskArchiveTest, ReadsOnOldSystemsToo )
{
    std::thread(
        [&]
        {
            ForgetOpenat2();
            EXPECT_EQ( Read( "game/a.txt" ), "a" );
            EXPECT_EQ( Read( "game/sub/b.txt" ), "some text" );
            std::filesystem::rename( folder / "data/sub", folder / "sub" );
            std::filesystem::create_directory_symlink( folder / "sub", folder / "data/sub" );
            std::filesystem::remove( folder / "data/a.txt" );
            std::filesystem::create_symlink( folder / "outside", folder / "data/a.txt" );
            EXPECT_EQ( Read( "game/sub/b.txt" ), "" );
            EXPECT_EQ( Read( "game/a.txt" ), "" );
        } )
        .join();
}

TEST_F( DiskArchiveTest, NoticesWhatChangesOnTheDisk )
{
    WaitFor( "+game\\sub\\b.txt" );

    Write( "data/a.txt", "changed" );
    EXPECT_EQ( WaitFor( "*game\\a.txt" ), ( Names{ "*game\\a.txt" } ) );
    EXPECT_EQ( Read( "game/a.txt" ), "changed" );

    Write( "data/new", "new" );
    EXPECT_EQ( WaitFor( "+game\\new" ), ( Names{ "+game\\new" } ) );

    // Editors write another file and let it take the place of the old one.
    Write( "saved", "saved" );
    std::filesystem::rename( folder / "saved", folder / "data/new" );
    EXPECT_EQ( WaitFor( "*game\\new" ), ( Names{ "*game\\new" } ) );

    std::filesystem::remove( folder / "data/new" );
    EXPECT_EQ( WaitFor( "-game\\new" ), ( Names{ "-game\\new" } ) );

    std::filesystem::create_hard_link( folder / "outside", folder / "data/new" );
    EXPECT_EQ( WaitFor( "+game\\new" ), ( Names{ "+game\\new" } ) );
    EXPECT_EQ( Read( "game/new" ), "secret" );
    std::filesystem::remove( folder / "data/new" );
    WaitFor( "-game\\new" );

    std::filesystem::rename( folder / "data/sub", folder / "data/moved" );
    EXPECT_EQ( WaitFor( "-game\\sub\\b.txt" ), ( Names{ "+game\\moved\\b.txt", "-game\\sub\\b.txt" } ) );
    Write( "data/moved/b.txt", "moved" );
    WaitFor( "*game\\moved\\b.txt" );
    EXPECT_EQ( Read( "game/moved/b.txt" ), "moved" );

    std::filesystem::create_directories( folder / "data/deep/er" );
    Write( "data/deep/er/c", "c" );
    WaitFor( "+game\\deep\\er\\c" );
    EXPECT_EQ( Read( "game/deep/er/c" ), "c" );
}

TEST_F( DiskArchiveTest, FollowsAFolderThatIsReplacedOrMadeAnew )
{
    WaitFor( "+game\\sub\\b.txt" );
    std::filesystem::create_directory( folder / "next" );
    Write( "next/c.txt", "next" );
    std::filesystem::rename( folder / "data", folder / "old" );
    std::filesystem::rename( folder / "next", folder / "data" );
    WaitFor( "+game\\c.txt" );
    EXPECT_EQ( Read( "game/c.txt" ), "next" );
    EXPECT_EQ( Read( "game/a.txt" ), "" );

    std::filesystem::remove_all( folder / "data" );
    WaitFor( "-game\\c.txt" );
    std::filesystem::create_directory( folder / "data" );
    Write( "data/d.txt", "anew" );
    WaitFor( "+game\\d.txt" );
    EXPECT_EQ( Read( "game/d.txt" ), "anew" );
}

TEST_F( DiskArchiveTest, RescanNoticesOtherContentOfTheSameSizeAndTime )
{
    WaitFor( "+game\\sub\\b.txt" );
    // As when a package with fixed times is unpacked anew, and the disk gives out the same file numbers again.
    std::this_thread::sleep_for( std::chrono::milliseconds( 20 ) ); // longer than a tick of the files' clock
    const auto time = std::filesystem::last_write_time( folder / "data/a.txt" );
    std::filesystem::create_hard_link( folder / "data/a.txt", folder / "same" );
    Write( "same", "b" );
    std::filesystem::last_write_time( folder / "same", time );
    std::filesystem::create_directory( folder / "data/more" );
    std::filesystem::remove( folder / "data/more" );
    EXPECT_EQ( WaitFor( "*game\\a.txt" ), ( Names{ "*game\\a.txt" } ) );
}

TEST_F( DiskArchiveTest, AFolderThatMayNotBeReadKeepsNoOtherFromBeingWatched )
{
    using std::filesystem::perms;
    std::filesystem::create_directories( folder / "data/lost" );
    std::filesystem::permissions( folder / "data/lost", perms::none );
    std::filesystem::permissions( folder / "", perms::all );
    DiskArchive archive( folder / "data" );
    const auto asSomebody = [&]( const auto& function )
    {
        const int user = setfsuid( 65534 ); // of this thread alone; the administrator may read everything
        function();
        setfsuid( user );
    };
    asSomebody( [&] { archive.Mounted( { "" } ); } );
    EXPECT_THAT( reports.TakeLines(), testing::Contains( testing::MatchesRegex(
                                          "Warning: changes below .*/lost will not be noticed: .*" ) ) );
    Write( "data/sub/new", "new" );
    asSomebody( [&] { archive.Update(); } );
    EXPECT_TRUE( archive.GetFileTable()->Find( "sub/new" ) );
}

TEST_F( DiskArchiveTest, KeepsItsListingWhileDescriptorsAreShort )
{
    WaitFor( "+game\\sub\\b.txt" );
    std::vector<int> taken;
    rlimit limit;
    getrlimit( RLIMIT_NOFILE, &limit );
    const rlimit low{ 64, limit.rlim_max };
    setrlimit( RLIMIT_NOFILE, &low );
    std::filesystem::create_directory( folder / "data/new" );
    while ( taken.empty() || taken.back() != -1 )
        taken.push_back( dup( 0 ) );
    std::filesystem::remove( folder / "data/new" ); // the whole folder has to be looked through
    std::this_thread::sleep_for( std::chrono::milliseconds( 200 ) );
    EXPECT_TRUE( vfs.GetDirectoryStructure()->Find( "game/a.txt" ) );
    MemoryStream stream;
    EXPECT_EQ( vfs.RequestAndWait( "game/a.txt", &stream ).error, VfsError::ReadFailed );
    reports.TakeLines();
    Vfs late;
    late.AddAndWait( VfsMountRequest{ .mounts = { { "", MakeShared<DiskArchive>( folder / "data" ) } } } );
    std::this_thread::sleep_for( std::chrono::milliseconds( 200 ) );
    EXPECT_LE( reports.TakeLines().size(), 2u ) << "each further look is not told";
    EXPECT_EQ( reports.TakeAssertions().size(), 1u );
    for ( const int descriptor : taken )
        close( descriptor );
    setrlimit( RLIMIT_NOFILE, &limit );
    for ( int tries = 0; tries < 2000 && !late.GetDirectoryStructure()->Find( "a.txt" ); ++tries )
        std::this_thread::sleep_for( std::chrono::milliseconds( 1 ) );
    EXPECT_TRUE( late.GetDirectoryStructure()->Find( "a.txt" ) );
    Write( "data/c.txt", "c" );
    EXPECT_EQ( WaitFor( "+game\\c.txt" ), ( Names{ "+game\\c.txt" } ) );
    std::filesystem::create_directory( folder / "data/newer" );
    Write( "data/newer/d.txt", "d" );
    // Found with its folder while it is still being written, it is told once more.
    EXPECT_THAT( WaitFor( "+game\\newer\\d.txt" ), testing::Contains( "+game\\newer\\d.txt" ) );
}

TEST_F( DiskArchiveTest, BackslashInANameTakesNoOtherFilesPlace )
{
    WaitFor( "+game\\sub\\b.txt" );
    Write( "data/sub\\b.txt", "impostor" );
    std::filesystem::remove( folder / "data/sub\\b.txt" );
    Write( "data/new", "new" );
    EXPECT_EQ( WaitFor( "+game\\new" ), ( Names{ "+game\\new" } ) );
    EXPECT_EQ( Read( "game/sub/b.txt" ), "some text" );
}

TEST_F( DiskArchiveTest, WhatAnotherSystemPutsBesideAFileIsNoFile )
{
    WaitFor( "+game\\sub\\b.txt" );
    Write( "data/._new", "attributes" );
    Write( "data/new", "new" );
    EXPECT_EQ( WaitFor( "+game\\new" ), ( Names{ "+game\\new" } ) );
}

TEST_F( DiskArchiveTest, ManyThreadsReadWhileFilesChange )
{
    std::atomic<bool> done = false;
    std::vector<std::thread> readers;
    for ( int i = 0; i < 4; ++i )
        readers.emplace_back(
            [&]
            {
                while ( !done )
                    EXPECT_EQ( Read( "game/sub/b.txt" ), "some text" );
            } );
    for ( int i = 0; i < 50; ++i )
    {
        Write( "data/new", "new" );
        std::filesystem::create_directory( folder / "data/folder" );
        std::filesystem::remove( folder / "data/folder" );
    }
    vfs.AddAndWait( VfsMountRequest{ .mounts = { { "", MakeShared<DiskArchive>( folder / "data" ) } } } );
    EXPECT_EQ( Read( "sub/b.txt" ), "some text" );
    done = true;
    for ( std::thread& reader : readers )
        reader.join();
}

TEST_F( DiskArchiveTest, MissingFolderIsReported )
{
    vfs.AddAndWait( VfsMountRequest{ .mounts = { { "none", MakeShared<DiskArchive>( folder / "none" ) } } } );
    const Texts assertions = reports.TakeAssertions();
    ASSERT_EQ( assertions.size(), 1 );
    EXPECT_TRUE( assertions[0].starts_with( "ERROR: unable to mount: " ) ) << assertions[0];
    EXPECT_EQ( Read( "game/a.txt" ), "a" );
}
