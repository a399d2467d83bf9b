#include <engine/resource/ResourceManagerTest.h>

#include <future>
#include <random>
#include <set>

#include <vorl/resource/ResourceLoadWorker.h>
#include <vorl/resource/ResourceManagerListener.h>

TEST_F( ResourceManagerTest, LoadsOnceWithDependenciesForManyThreads )
{
    Write( "a.note", "a needs b.note needs c.NOTE" );
    Write( "b.note", "b needs c.NOTE" );
    Write( "c.NOTE", "c" );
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
    EXPECT_EQ( GetState( "c.NOTE" ), ResourceState::Loaded );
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
        // What is wrong with the other one has been told.
        { "dependent", { because( "dependent", "'broken.note', which it needs, could not be loaded!" ) } },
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
    for ( const char* other : { "two.note", "three.note" } )
        EXPECT_TRUE( Eventually( [&] { return GetState( other ) == ResourceState::Failed; } ) );
    const Texts circle = reports.TakeAssertions();
    EXPECT_EQ( circle.size(), 3 );
    EXPECT_TRUE( circle[0].ends_with( "', which it needs, needs it as well!" ) ) << circle[0];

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

TEST_F( ResourceManagerTest, OptionalDependenciesMayFailOrFormCircles )
{
    Write( "a.note", "a likes a.note needs b.note likes none.note likes broken.note" );
    Write( "b.note", "b needs c.note" );
    Write( "c.note", "c likes a.note" );
    Write( "broken.note", "broken" );
    Mount();
    EXPECT_EQ( Load( "a.note" ), "a" );
    EXPECT_EQ( reports.TakeAssertions(),
        Texts{ "ERROR: can NOT load resource: 'broken.note' because its data is broken!" } );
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
    std::filesystem::create_directory( folder / "sub" );
    Write( "sub/a.note", "second" );
    WaitForFile( "sub/a.note", true );
    std::filesystem::remove( folder / "a.note" );
    WaitForFile( "a.note", false );
    EXPECT_EQ( Load( "a.note" ), "second" );
}

TEST_F( ResourceManagerTest, NamesakeThatComesAndGoesLeavesTheOriginal )
{
    Write( "a.note", "first" );
    std::filesystem::create_directory( folder / "sub" );
    Mount();
    for ( const bool isLoaded : { false, true } )
    {
        Write( "sub/a.note", "second" );
        WaitForFile( "sub/a.note", true );
        EXPECT_TRUE( !isLoaded || Eventually( [&] { return Load( "a.note" ) == "second"; } ) );
        std::filesystem::remove( folder / "sub/a.note" );
        WaitForFile( "sub/a.note", false );
        ASSERT_TRUE( Eventually( [&] { return Load( "a.note" ) == "first"; } ) );
    }
    reports.TakeAssertions(); // a reload may have come too late for the file
}

/// The first edit arrives just while the manager hears of the second.
TEST_F( ResourceManagerTest, LastOfTwoQuickEditsWins )
{
    Write( "a.note", "old" );
    Mount();
    const SharedPtr<Note> old = manager.Load<Note>( "a.note" );
    std::atomic<bool> isEdited = false, isHeard = false;
    plugin->onCall = [&]( Note& )
    {
        isEdited = true;
        Write( "a.note", "last" );
        Eventually( [&] { return isHeard.load(); } );
    };
    plugin->onCreate = [&]
    {
        isHeard = isEdited.load();
        if ( isHeard && Eventually( [&] { return old->GetState() == ResourceState::Replaced; } ) )
            std::this_thread::sleep_for( std::chrono::milliseconds( 10 ) );
    };
    Write( "a.note", "first calls" );
    EXPECT_TRUE( Eventually( [&] { return Load( "a.note" ) == "last"; } ) );
    manager.Shutdown();
}

TEST_F( ResourceManagerTest, SlowCommonResourceMakesNoThreadsAndKeepsNobodyElse )
{
    constexpr int cCount = 200;
    const auto nameOf = []( int i ) { return std::to_string( i ) + ".note"; };
    for ( int i = 0; i < cCount; ++i )
        Write( nameOf( i ).c_str(), "calls loads common.note" );
    Write( "common.note", "calls common" );
    Write( "urgent.note", "urgent needs part.note" );
    Write( "part.note", "part" );
    Mount();

    std::mutex mutex;
    std::set<std::thread::id> threads;
    std::promise<void> release;
    plugin->onCall = [&, released = release.get_future().share()]( Note& note )
    {
        if ( note.GetName() == "common.note" )
            released.wait();
        const std::lock_guard lock( mutex );
        threads.insert( std::this_thread::get_id() );
    };
    for ( int i = 0; i < cCount; ++i )
        manager.LoadResource( StringHash( nameOf( i ) ), GetTypeHash<Note>(), false );
    EXPECT_EQ( Load( "urgent.note" ), "urgent" );
    std::this_thread::sleep_for( std::chrono::milliseconds( 50 ) );
    EXPECT_LE( plugin->prepared, 5 ); // those of the two threads, the common one, and what was waited for
    release.set_value();
    for ( int i = 0; i < cCount; ++i )
        EXPECT_EQ( Load( nameOf( i ).c_str() ), "(common)" );
    manager.Shutdown();
    EXPECT_LE( threads.size(), 2 + ResourceLoadWorker::cSpareThreads );
}

TEST_F( ResourceManagerTest, AnyTangleOfNeedsAndWaitsComesToAnEnd )
{
    constexpr int cTangles = 40, cSize = 6;
    const auto nameOf = []( int i ) { return std::to_string( i ) + ".note"; };
    std::mt19937 random( 1 );
    for ( int i = 0; i < cTangles * cSize; ++i )
    {
        std::string text;
        for ( int count = random() % 3; count > 0; --count )
            text += ( random() % 3 ? " loads " : " needs " ) + nameOf( i - i % cSize + random() % cSize );
        Write( nameOf( i ).c_str(), text.c_str() );
    }
    Mount();
    for ( int i = 0; i < cTangles * cSize; ++i )
        manager.LoadResource( StringHash( nameOf( i ) ), GetTypeHash<Note>(), i % 7 == 0 );
    manager.Shutdown();
    for ( int i = 0; i < cTangles * cSize; ++i )
        EXPECT_NE( GetState( nameOf( i ).c_str() ), ResourceState::Loading );
    EXPECT_THAT( reports.TakeAssertions(), testing::Each( testing::HasSubstr( "which it needs" ) ) );
}

TEST_F( ResourceManagerTest, ListenerMayWaitForWhatHasWaitedForItsResource )
{
    struct Listener : ResourceManagerListener
    {
        void OnResourceLoaded( const SharedPtr<Resource>& resource ) override
        {
            if ( resource->GetName() == "inner.note" )
                text.set_value( test->Load( "outer.note" ) );
        }

        ResourceManagerTest* test;
        std::promise<std::string> text;
    };

    Write( "outer.note", "loads inner.note" );
    Write( "inner.note", "inner" );
    Mount();
    Listener listener;
    listener.test = this;
    auto text = listener.text.get_future();
    plugin->AddListener( &listener );
    Load( "outer.note" );
    EXPECT_EQ( text.get(), "(inner)" );
    plugin->RemoveListener( &listener );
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

TEST_F( ResourceManagerTest, WhatListenersAndPluginsThrowIsReportedAndTheOthersGetTheirs )
{
    struct Listener : ResourceManagerListener
    {
        void OnResourceLoaded( const SharedPtr<Resource>& ) override
        {
            ++calls;
            throw std::runtime_error( "deaf" );
        }

        void OnResourceFailed( const SharedPtr<Resource>& ) override { throw ++calls; }

        std::atomic<int> calls = 0;
    } listeners[2];

    Write( "good.note", "good" );
    Write( "bad.note", "calls" );
    plugin->onCall = []( Note& ) { throw 1; };
    Mount();
    for ( Listener& listener : listeners )
        plugin->AddListener( &listener );
    EXPECT_EQ( Load( "bad.note" ), "none" );
    EXPECT_EQ( Load( "good.note" ), "good" );
    EXPECT_TRUE( Eventually( [&] { return listeners[1].calls == 2; } ) );
    for ( Listener& listener : listeners )
        plugin->RemoveListener( &listener );
    const char* const bad = "ERROR: a listener of resource 'bad.note' failed";
    const char* const good = "ERROR: a listener of resource 'good.note' failed: deaf";
    EXPECT_THAT( reports.TakeAssertions(),
        testing::UnorderedElementsAre( testing::HasSubstr( "its data is broken" ), bad, bad, good, good ) );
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
