#include <engine/resource/ResourceManagerTest.h>

namespace
{

struct SeveralInFile : ResourceManagerTest
{
    SeveralInFile()
        : ResourceManagerTest( { .severalInFile = true } )
    {
    }
};

struct LoadWhenKnown : ResourceManagerTest
{
    LoadWhenKnown()
        : ResourceManagerTest( { .loadWhenKnown = true } )
    {
    }

    bool GetsLoaded( const char* name )
    {
        return Eventually(
            [&]
            {
                const SharedPtr<Resource> resource = plugin->Find( name );
                return resource && resource->IsLoaded();
            } );
    }
};

} // namespace

TEST_F( SeveralInFile, EachHasItsNameAndFollowsEdits )
{
    Write( "rocks.note", "granite grey needs oak\nchalk white\nslate dark" );
    Write( "trees.note", "oak brown" );
    Mount();
    EXPECT_EQ( plugin->Find( "rocks.note" ), nullptr );
    EXPECT_EQ( Load( "granite" ), "grey" );
    EXPECT_EQ( GetState( "oak" ), ResourceState::Loaded );
    EXPECT_EQ( GetState( "chalk" ), ResourceState::Unloaded );

    // A broken file leaves all as it is.
    Write( "rocks.note", "broken" );
    Texts assertions;
    EXPECT_TRUE( Eventually( [&] { return !( assertions = reports.TakeAssertions() ).empty(); } ) );
    EXPECT_EQ( assertions,
        Texts{ "ERROR: can NOT list the resources of 'rocks.note' because its data is broken!" } );
    EXPECT_EQ( Load( "granite" ), "grey" );

    // One changes, one is new, one moves to another file, one goes.
    Write( "trees.note", "oak brown\nchalk moved" );
    Write( "rocks.note", "granite red\nmarble veined" );
    EXPECT_TRUE( Eventually( [&] { return Load( "granite" ) == "red"; } ) );
    EXPECT_EQ( Load( "marble" ), "veined" );
    EXPECT_EQ( Load( "chalk" ), "moved" );
    EXPECT_EQ( Load( "slate" ), "none" );
    EXPECT_EQ( reports.TakeAssertions(),
        Texts{ "ERROR: can NOT load resource: 'slate' because it has no associated file!" } );
}

TEST_F( SeveralInFile, NoneIsFoundBeforeItsFileIsKnown )
{
    // What is found is loaded at once, and would fail for want of a file.
    std::atomic<bool> isFoundEarly = false;
    plugin->onCreate = [&] { isFoundEarly = isFoundEarly || plugin->Find( "chalk" ); };
    Write( "rocks.note", "chalk white\nslate dark" );
    Mount();
    WaitForFile( "rocks.note", true );
    EXPECT_FALSE( isFoundEarly );
    EXPECT_EQ( Load( "chalk" ), "white" );
}

TEST_F( LoadWhenKnown, NobodyHasToAsk )
{
    manager.Shutdown();
    Write( "a.note", "needs z.note" );
    Write( "z.note", "there from the start" );
    Mount();
    manager.Initialize( &vfs );
    EXPECT_TRUE( GetsLoaded( "a.note" ) );
    Write( "late.note", "late" );
    EXPECT_TRUE( GetsLoaded( "late.note" ) );
    EXPECT_EQ( plugin->prepared, 3 );
}
