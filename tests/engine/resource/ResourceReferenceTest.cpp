#include <engine/resource/Note.h>

#include <gtest/gtest.h>

#include <support/ReportRecorder.h>
#include <vorl/reflection/TypeRegistrar.h>
#include <vorl/reflection/TypeRegistry.h>
#include <vorl/resource/ResourceHandle.h>
#include <vorl/resource/ResourceHolder.h>
#include <vorl/serialization/TextSerializer.h>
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

const bool s_pluginFiled = FileResourcePlugin<MadeNotePlugin>();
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
    EXPECT_EQ( reports.TakeAssertions(),
        Texts( 2, "ERROR: trying to load: Note='unknown', but it does NOT exist!" ) );
    EXPECT_STREQ( GetTypeName<ResourceHandle<Note>>(), "ResourceHandle_Note" );
}
