#include <engine/resource/Note.h>

#include <gtest/gtest.h>

#include <support/Eventually.h>
#include <support/ReportRecorder.h>
#include <support/TemporaryFolder.h>
#include <support/WholeFiles.h>
#include <vorl/reflection/TypeRegistrar.h>
#include <vorl/reflection/TypeRegistry.h>
#include <vorl/resource/ResourceHandle.h>
#include <vorl/resource/ResourceHolder.h>
#include <vorl/serialization/TextSerializer.h>
#include <vorl/vfs/DiskArchive.h>
#include <vorl/vfs/Vfs.h>

using namespace Vorl;

namespace
{
/// Notes without files, as the process's resource manager has them.
struct MadeNotePlugin final : ResourcePluginOf<Note>
{
    MadeNotePlugin()
    {
        Add( MakeShared<Note>( "made" ) );
        Add( MakeShared<Note>( "another" ) );
    }

    bool Prepare( Note& note, MemoryStream& ) override
    {
        note.text = "prepared";
        return true;
    }
};

struct Page : SelfAware<Page, Resource>
{
    using SelfAware::SelfAware;

    std::string text;
};

struct PagePlugin final : ResourcePluginOf<Page>
{
    PagePlugin()
        : ResourcePluginOf( { "page" } )
    {
    }

    bool Prepare( Page& page, MemoryStream& file ) override
    {
        page.text.assign( file.GetData(), std::size_t( file.GetSize() ) );
        return page.text != "broken";
    }
};

const bool s_pluginsFiled = FileResourcePlugin<MadeNotePlugin>() && FileResourcePlugin<PagePlugin>();
const bool s_typesFiled = FileTypes<ResourceHandle<Note>, ResourceHolder<Note>>();

/// A value as it is after it has been written and read.
template<class T>
T WriteAndRead( T value )
{
    PTree tree;
    TextSerializer( tree, TextSerializer::Mode::Writing ).Serialize( "value", value );
    T read;
    TextSerializer( tree ).Serialize( "value", read );
    return read;
}
} // namespace

struct ResourceReferenceTest : testing::Test
{
    ResourceReferenceTest()
    {
        GetTypeRegistrar().RunAll( GetTypeRegistry() );
        manager.Initialize( &vfs );
    }

    ~ResourceReferenceTest() override { manager.Shutdown(); }

    ReportRecorder reports;
    Vfs vfs;
    ResourceManager& manager = *ResourceManager::Instance();
};

TEST_F( ResourceReferenceTest, HoldersFindTheResourceWithoutLoadingIt )
{
    const SharedPtr<Resource> made = manager.FindResource( "made", GetTypeHash<Note>() );
    EXPECT_EQ( WriteAndRead( ResourceHolderBase{ made } ).resource, made );
    EXPECT_EQ( WriteAndRead( ResourcePtrHolderBase{ made.get() } ).resource, made.get() );
    ResourceHolder<Note> holder;
    holder.resource = made;
    EXPECT_EQ( WriteAndRead( holder ).Get(), made.get() );
    EXPECT_NE( made->GetState(), ResourceState::Loading );

    EXPECT_EQ( WriteAndRead( ResourceHolderBase() ).resource, nullptr );
    holder.resource = MakeShared<Note>( "unknown" );
    EXPECT_EQ( WriteAndRead( holder ).Get(), nullptr );
    EXPECT_EQ( WriteAndRead( ResourceHolderBase{ holder.resource } ).resource, nullptr );
    EXPECT_EQ( reports.TakeAssertions(), Texts{ "ERROR: Missing resource: `unknown`" } );

    EXPECT_STREQ( GetTypeName<ResourceHolder<Note>>(), "NoteHolder" );
    EXPECT_EQ( GetTypeHash<ResourceHolderBase>(), TypeHash( 0x558F2782 ) );
}

TEST_F( ResourceReferenceTest, HandleLoadsWhenItIsAsked )
{
    ResourceHandle<Note> handle = WriteAndRead( ResourceHandle<Note>( IdString( "made" ) ) );
    EXPECT_STREQ( handle.GetName().GetString(), "made" );
    EXPECT_EQ( handle.Get()->text, "prepared" );

    handle = ResourceHandle<Note>( IdString( "unknown" ) );
    EXPECT_EQ( handle.Get(), nullptr );
    EXPECT_EQ( handle.Get(), nullptr );
    EXPECT_EQ( ResourceHandle<Note>( IdString( "unknown" ) ).Get(), nullptr );
    EXPECT_EQ(
        reports.TakeAssertions(), Texts{ "ERROR: trying to load: Note='unknown', but it does NOT exist!" } );
    EXPECT_STREQ( GetTypeName<ResourceHandle<Note>>(), "ResourceHandle_Note" );
}

TEST_F( ResourceReferenceTest, HandleFollowsAFileThatComesLateIsMendedAndEdited )
{
    const TemporaryFolder folder;
    vfs.AddAndWait( VfsMountRequest{ .mounts = { { "", MakeShared<DiskArchive>( folder / "" ) } } } );
    const auto write = [&]( const char* text ) { WriteWholeFile( folder / "plan.page", text ); };

    ResourceHandle<Page> handle( IdString( "plan.page" ) );
    const auto comesToShow = [&]( const char* text )
    { return Eventually( [&] { return handle.Get() && handle.Get()->text == text; } ); };
    EXPECT_EQ( handle.Get(), nullptr );
    write( "broken" );
    Texts told;
    EXPECT_TRUE( Eventually(
        [&]
        {
            EXPECT_EQ( handle.Get(), nullptr );
            for ( const auto& text : reports.TakeAssertions() )
                told.push_back( text );
            return told.size() == 2;
        } ) );
    EXPECT_EQ( told, ( Texts{ "ERROR: trying to load: Page='plan.page', but it does NOT exist!",
                         "ERROR: can NOT load resource: 'plan.page' because its data is broken!" } ) );
    write( "late" );
    EXPECT_TRUE( comesToShow( "late" ) );
    write( "edited" );
    EXPECT_TRUE( comesToShow( "edited" ) );
}
