#include <engine/resource/Note.h>

#include <filesystem>
#include <fstream>
#include <future>
#include <thread>

#include <gmock/gmock.h>

#include <support/ReportRecorder.h>
#include <support/TemporaryFolder.h>
#include <vorl/resource/ResourceManagerListener.h>
#include <vorl/vfs/DiskArchive.h>
#include <vorl/vfs/Vfs.h>

using namespace Vorl;
using testing::UnorderedElementsAre;

struct ResourceManagerTest : testing::Test
{
    ResourceManagerTest()
    {
        manager.AddPlugin( UniquePtr<ResourcePlugin>( plugin ) );
        manager.Initialize( &vfs );
    }

    ~ResourceManagerTest() override { manager.Shutdown(); }

    void Mount()
    {
        vfs.AddAndWait( VfsMountRequest{ .mounts = { { "", MakeShared<DiskArchive>( folder / "" ) } } } );
    }

    void Write( const char* path, const char* text )
    {
        // As editors do it: the whole file appears at once.
        std::ofstream( folder / ".saved" ) << text;
        std::filesystem::rename( folder / ".saved", folder / path );
    }

    std::string Load( const char* name )
    {
        const SharedPtr<Note> note = manager.Load<Note>( name );
        return note ? note->text : "none";
    }

    ResourceState GetState( const char* name )
    {
        return manager.FindResource( name, GetTypeHash<Note>() )->GetState();
    }

    TemporaryFolder folder;
    ReportRecorder reports;
    Vfs vfs;
    ResourceManager manager;
    NotePlugin* plugin = MakeUnique<NotePlugin>( manager ).release();
};

TEST_F( ResourceManagerTest, LoadsOnceWithDependenciesForManyThreads )
{
    Write( "a.note", "a needs b.note needs c.note" );
    Write( "b.note", "b needs c.note" );
    Write( "c.note", "c" );
    Write( "other", "no note" );
    Mount();

    std::vector<std::future<SharedPtr<Note>>> loads;
    for ( int i = 0; i < 8; ++i )
        loads.push_back( std::async( std::launch::async, [&] { return manager.Load<Note>( "a.note" ); } ) );
    const SharedPtr<Note> note = loads[0].get();
    for ( int i = 1; i < 8; ++i )
        EXPECT_EQ( loads[i].get(), note );
    EXPECT_EQ( note->text, "a" );
    EXPECT_EQ( GetState( "b.note" ), ResourceState::Loaded );
    EXPECT_EQ( GetState( "c.note" ), ResourceState::Loaded );
    EXPECT_EQ( plugin->prepared, 3 );
    EXPECT_EQ( manager.Load<Note>( IdString( "a.note" ) ), note );
    EXPECT_EQ( plugin->prepared, 3 );
}

TEST_F( ResourceManagerTest, LoadsWithoutAWait )
{
    Write( "a.note", "a" );
    Mount();
    EXPECT_EQ( GetState( "a.note" ), ResourceState::Unloaded );
    const SharedPtr<Resource> resource = manager.LoadResource( "a.note", GetTypeHash<Note>(), false );
    while ( !resource->IsLoaded() )
        std::this_thread::yield();
}

TEST_F( ResourceManagerTest, FaultsAreReportedAndLeaveNothingBehind )
{
    Write( "broken.note", "much is broken" );
    Write( "throws.note", "text throws" );
    Write( "dependent.note", "text needs broken.note" );
    Write( "lost.note", "text needs none.note" );
    Write( "self.note", "needs self.note" );
    Write( "one.note", "needs two.note" );
    Write( "two.note", "needs three.note" );
    Write( "three.note", "needs one.note" );
    Write( "removed.note", "text" );
    Mount();
    std::filesystem::remove( folder / "removed.note" );
    const auto because = []( const std::string& name, const std::string& reason )
    { return "ERROR: can NOT load resource: '" + name + ".note' because " + reason; };

    const struct
    {
        const char* name;
        Texts assertions;
    } cases[] = {
        { "none", { "ERROR: trying to load: Note='none.note', but it does NOT exist!" } },
        { "broken", { because( "broken", "its data is broken!" ) } },
        { "throws", { because( "throws", "its data is broken: no note" ) } },
        { "dependent", { because( "broken", "its data is broken!" ),
                           because( "dependent", "'broken.note', which it needs, could not be loaded!" ) } },
        { "lost", { because( "lost", "it needs 'none.note', which does NOT exist!" ) } },
        { "self", { because( "self", "'self.note', which it needs, needs it as well!" ) } },
    };

    for ( const auto& [name, assertions] : cases )
    {
        const std::string file = std::string( name ) + ".note";
        EXPECT_EQ( Load( file.c_str() ), "none" );
        EXPECT_EQ( reports.TakeAssertions(), assertions ) << name;
        if ( const auto resource = manager.FindResource( file.c_str(), GetTypeHash<Note>() ) )
        {
            EXPECT_EQ( resource->GetState(), ResourceState::Failed );
            EXPECT_EQ( static_cast<Note&>( *resource ).text, "" );
        }
    }

    // In a circle any one can be the first that is given up.
    EXPECT_EQ( Load( "one.note" ), "none" );
    const Texts circle = reports.TakeAssertions();
    EXPECT_EQ( circle.size(), 3 );
    EXPECT_TRUE( circle[0].ends_with( "', which it needs, needs it as well!" ) ) << circle[0];
    EXPECT_EQ( GetState( "two.note" ), ResourceState::Failed );
    EXPECT_EQ( GetState( "three.note" ), ResourceState::Failed );

    EXPECT_EQ( Load( "removed.note" ), "none" );
    EXPECT_EQ( reports.TakeAssertions().size(), 1 ); // its file is missing, or known to be

    // Once the files are in order, everything can be had.
    Write( "broken.note", "mended" );
    Write( "three.note", "three" );
    while ( GetState( "broken.note" ) != ResourceState::Loaded ||
            GetState( "three.note" ) != ResourceState::Loaded )
        std::this_thread::yield();
    EXPECT_EQ( Load( "dependent.note" ), "text" );
    EXPECT_EQ( GetState( "dependent.note" ), ResourceState::Loaded );
    Load( "one.note" );
    EXPECT_EQ( GetState( "one.note" ), ResourceState::Loaded );
}

TEST_F( ResourceManagerTest, EditedFileGivesANewResource )
{
    struct Listener : ResourceManagerListener
    {
        void OnResourceReplaced(
            const SharedPtr<Resource>& old, const SharedPtr<Resource>& replacement ) override
        {
            replaced.set_value( { old, replacement } );
        }

        std::promise<std::pair<SharedPtr<Resource>, SharedPtr<Resource>>> replaced;
    };

    Write( "a.note", "old" );
    Mount();
    const SharedPtr<Note> old = manager.Load<Note>( "a.note" );
    Listener listener;
    auto replaced = listener.replaced.get_future();
    manager.AddListener( &listener, GetTypeHash<Note>() );

    // A broken file changes nothing but is reported.
    Write( "a.note", "broken" );
    while ( plugin->prepared < 2 )
        std::this_thread::yield();
    Write( "a.note", "new" );
    const auto [first, second] = replaced.get();
    EXPECT_EQ( first, old );
    EXPECT_EQ( old->text, "old" );
    EXPECT_EQ( old->GetState(), ResourceState::Replaced );
    EXPECT_EQ( second, manager.Load<Note>( "a.note" ) );
    EXPECT_EQ( static_cast<Note&>( *second ).text, "new" );
    EXPECT_THAT( reports.TakeAssertions(),
        testing::Each( "ERROR: can NOT load resource: 'a.note' because its data is broken!" ) );
    manager.RemoveListener( &listener, GetTypeHash<Note>() );
}

TEST_F( ResourceManagerTest, AnotherFileCanTakeOverAName )
{
    Write( "a.note", "first" );
    Mount();
    const auto waitFor = [&]( const char* path, bool isThere )
    {
        VfsDirView files;
        do
            vfs.AddAndWait( VfsDirViewRequest{ &files } );
        while ( bool( files.Find( path ) ) != isThere );
    };
    std::filesystem::create_directory( folder / "sub" );
    Write( "sub/a.note", "second" );
    waitFor( "sub/a.note", true );
    std::filesystem::remove( folder / "a.note" );
    waitFor( "a.note", false );
    EXPECT_EQ( Load( "a.note" ), "second" );
}

/// The workers would wait for each other if they only waited.
TEST_F( ResourceManagerTest, PluginsMayLoadAndWait )
{
    constexpr int cDepth = 50;
    for ( int i = 0; i < cDepth; ++i )
        Write( ( std::to_string( i ) + ".note" ).c_str(),
            ( "x loads " + std::to_string( i + 1 ) + ".note" ).c_str() );
    Write( "50.note", "end" );
    Write( "one.note", "loads two.note" );
    Write( "two.note", "needs three.note" );
    Write( "three.note", "loads one.note" );
    Mount();
    for ( int i = cDepth; i-- > 0; )
        manager.LoadResource( StringHash( std::to_string( i ) + ".note" ), GetTypeHash<Note>(), false );
    EXPECT_EQ( Load( "48.note" ), "x(x(end))" );
    EXPECT_EQ( Load( "0.note" ).size(), 3 * cDepth + 3 );
    EXPECT_EQ( plugin->prepared, cDepth + 1 );

    // One of the three is refused another, and they all go on.
    Load( "one.note" );
    EXPECT_EQ( reports.TakeAssertions().size(), 1 );
}

TEST_F( ResourceManagerTest, FileSystemThreadMayLoadAndWait )
{
    Write( "a.note", "a needs b.note" );
    Write( "b.note", "b" );
    Mount();
    std::promise<std::string> text;
    vfs.Read( "none", nullptr, 0, [&]( const VfsReadResult& ) { text.set_value( Load( "a.note" ) ); } );
    EXPECT_EQ( text.get_future().get(), "a" );
}

TEST_F( ResourceManagerTest, ShutdownFinishesWhatWasAskedForAndRefusesTheRest )
{
    for ( int i = 0; i < 100; ++i )
        Write( ( std::to_string( i ) + ".note" ).c_str(), i == 99 ? "end" : "needs 99.note" );
    Write( "late.note", "late" );
    Mount();
    for ( int i = 0; i < 100; ++i )
        manager.LoadResource( StringHash( std::to_string( i ) + ".note" ), GetTypeHash<Note>(), false );
    manager.Shutdown();
    manager.Shutdown();
    for ( int i = 0; i < 100; ++i )
        EXPECT_EQ( GetState( ( std::to_string( i ) + ".note" ).c_str() ), ResourceState::Loaded );
    EXPECT_EQ( Load( "99.note" ), "end" );
    EXPECT_EQ( Load( "late.note" ), "none" );
    EXPECT_EQ( reports.TakeAssertions(), Texts{ "worker" } );

    // Everything is found again with another file system.
    manager.Initialize( &vfs );
    manager.Initialize( &vfs );
    EXPECT_EQ( reports.TakeAssertions(), Texts{ "!GetWorker()" } );
    EXPECT_EQ( Load( "late.note" ), "late" );
}

TEST_F( ResourceManagerTest, PluginsAndListenersAreFoundByType )
{
    EXPECT_EQ( manager.GetPlugin( ToTypeHash( "Mesh" ) ), nullptr );
    EXPECT_EQ( manager.LoadResource( "x", ToTypeHash( "Mesh" ), true ), nullptr );
    EXPECT_EQ( reports.TakeAssertions(), Texts( 2, "Unable to get plugin for ResourceType=132142556" ) );

    ResourceManagerListener listener;
    plugin->AddListener( &listener );
    plugin->AddListener( &listener );
    plugin->RemoveListener( &listener );
    plugin->RemoveListener( &listener );
    plugin->RemoveListener( &listener );
    EXPECT_EQ( reports.TakeAssertions(),
        ( Texts{ "std::find( m_resourceListenerVec.begin(), m_resourceListenerVec.end(), listener ) == "
                 "m_resourceListenerVec.end()",
            "it != m_resourceListenerVec.end()" } ) );
}
