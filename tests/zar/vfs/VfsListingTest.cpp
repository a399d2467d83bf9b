#include <zar/vfs/TestArchive.h>

#include <gtest/gtest.h>

#include <support/ReportRecorder.h>
#include <vorl/vfs/VfsExtensionListener.h>

using namespace Vorl;

TEST( VfsDirView, FindsFilesWhateverMovesWhenOthersGo )
{
    VfsDirView files;
    for ( const char* name : { "a/x", "a\\y", "z" } )
        EXPECT_TRUE( files.Insert( name, { std::string_view( name ).size(), 0 } ) );
    EXPECT_FALSE( files.Insert( "a\\x", { 9, 9 } ) );
    EXPECT_EQ( *files.FindName( "a/x" ), "a\\x" );

    EXPECT_TRUE( files.Erase( "a/x" ) );
    EXPECT_FALSE( files.Erase( "a/x" ) );
    EXPECT_EQ( files.Find( "a/x" ), nullptr );
    EXPECT_EQ( files.Find( "z" )->size, 1 );
    EXPECT_TRUE( files.Erase( "z" ) );
    EXPECT_TRUE( files.Erase( "a/y" ) );
    EXPECT_EQ( files.GetSize(), 0 );
}

TEST( VfsDirView, TellsPathsOfOneHashApart )
{
    // Known to collide.
    const char* const first = "costarring";
    const char* const second = "liquid";
    ASSERT_EQ( StringHash( first ), StringHash( second ) );
    ReportRecorder reports;
    VfsDirView files;
    EXPECT_TRUE( files.Insert( first, { 1, 1 } ) );
    EXPECT_EQ( files.Find( second ), nullptr );
    EXPECT_FALSE( files.Erase( second ) );
    EXPECT_FALSE( files.UpdateRecord( second, { 2, 2 } ) );
    EXPECT_FALSE( files.Insert( second, { 2, 2 } ) );
    EXPECT_EQ( reports.TakeAssertions().size(), 1u );
    EXPECT_EQ( files.Find( first )->size, 1u );
}

TEST( VfsExtensionListener, HearsOnlyOfItsExtensions )
{
    struct Listener : VfsExtensionListener
    {
        using VfsExtensionListener::VfsExtensionListener;

        void OnFilesRemoved( VfsNames names ) override
        {
            removed.insert( removed.end(), names.begin(), names.end() );
        }

        void OnFilesModified( VfsNames names, VfsRecords records ) override
        {
            for ( std::size_t i = 0; i < names.size(); ++i )
                EXPECT_EQ( names[i].size(), records[i].size );
            ++calls;
        }

        Vector<UtfString> removed;
        int calls = 0;
    };

    const Vector<UtfString> names{ "a.csv", "a.CSV", "a.csv2", "b.x\\csv", "c\\b.csv", "plain" };
    Vector<VfsFileMetaData> records;
    for ( const UtfString& name : names )
        records.push_back( { name.size(), 0 } );

    Listener tables( { "csv" } );
    tables.NotifyFilesRemoved( names );
    EXPECT_EQ( tables.removed, ( Vector<UtfString>{ "a.csv", "c\\b.csv" } ) );
    tables.NotifyFilesModified( names, records );
    EXPECT_EQ( tables.calls, 1 );

    Listener withoutPoint( { "" } );
    withoutPoint.NotifyFilesRemoved( names );
    EXPECT_EQ( withoutPoint.removed, ( Vector<UtfString>{ "plain" } ) );

    Listener nothing( { "gui" } );
    nothing.NotifyFilesModified( names, records );
    EXPECT_EQ( nothing.calls, 0 );
}

struct MountStructure : testing::Test
{
    MountStructure()
    {
        mounts.AddListener( &listener );
        mounts.Mount( { { "data", old }, { "data", recent } } );
    }

    SharedPtr<TestArchive> old = MakeShared<TestArchive>(
        std::map<std::string, std::string>{ { "data\\a", "old" }, { "data\\b", "" } }, 1 );
    SharedPtr<TestArchive> recent =
        MakeShared<TestArchive>( std::map<std::string, std::string>{ { "data\\a", "recent" } }, 2 );
    VfsMountStructure mounts;
    RecordingListener listener;
    ReportRecorder reports;
};

TEST_F( MountStructure, LastMountedArchiveWins )
{
    EXPECT_EQ( listener.Take(), ( Names{ "<", "+data\\a", "+data\\b", ">" } ) );
    EXPECT_EQ( mounts.GetListing().Find( "data\\a" )->size, 6 );
    EXPECT_EQ( mounts.FindArchiveForPath( "data\\a" ), recent.get() );
    EXPECT_EQ( mounts.FindArchiveForPath( "data\\b" ), old.get() );
    EXPECT_EQ( mounts.FindArchiveForPath( "data\\c" ), nullptr );

    // The same files once more are no change, others in their place are.
    mounts.Mount( { { "", recent } } );
    EXPECT_EQ( listener.Take(), ( Names{ "<", ">" } ) );
    mounts.Mount( { { "", old } } );
    EXPECT_EQ( listener.Take(), ( Names{ "<", "*data\\a", ">" } ) );
}

TEST_F( MountStructure, TellsWhatArchivesReport )
{
    listener.Take();
    const Vector<UtfString> names{ "data\\a", "data\\b", "data\\c" };
    const Vector<VfsFileMetaData> records{ { 6, 2 }, { 5, 7 }, { 0, 1 } };
    old->table.UpdateRecord( "data\\b", records[1] );
    mounts.FilesAdded( names, records );
    EXPECT_EQ( listener.Take(), ( Names{ "+data\\c", "*data\\b" } ) );
    EXPECT_EQ( mounts.GetListing().Find( "data\\b" )->size, 5 );

    const Vector<VfsFileMetaData> touched{ { 6, 2 }, { 5, 8 }, { 0, 2 } };
    mounts.FilesTouched( names, touched );
    EXPECT_EQ( listener.Take(), ( Names{ "*data\\a" } ) );

    // A file that another archive hides has changed.
    const Vector<VfsFileMetaData> hidden{ { 9, 9 } };
    old->table.UpdateRecord( "data\\a", hidden[0] );
    mounts.FilesAdded( VfsNames( names.data(), 1 ), hidden );
    EXPECT_EQ( listener.Take(), Names() );
    EXPECT_EQ( mounts.GetListing().Find( "data\\a" )->size, 6 );

    // Another archive still has one of the files.
    recent->table.Erase( "data\\a" );
    old->table.Erase( "data\\b" );
    mounts.FilesRemoved( names );
    EXPECT_EQ( listener.Take(), ( Names{ "-data\\b", "-data\\c", "*data\\a" } ) );
    EXPECT_EQ( mounts.GetListing().GetSize(), 1 );
    EXPECT_EQ( mounts.GetListing().Find( "data\\a" )->size, 9 );
}
