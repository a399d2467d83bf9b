#include <engine/blueprint/BlueprintTest.h>

#include <support/Eventually.h>
#include <vorl/io/MemoryStream.h>
#include <vorl/io/Path.h>
#include <vorl/resource/ResourceHandle.h>
#include <vorl/resource/ResourcePlugin.h>

using namespace Vorl;

namespace
{

struct Tune final : SelfAware<Tune, Resource>
{
    using SelfAware::SelfAware;
};

/// An empty file is a broken one.
struct TunePlugin final : ResourcePluginOf<Tune>
{
    TunePlugin()
        : ResourcePluginOf( { "tune" } )
    {
    }

    UtfString GetResourceName( UtfStringView path ) const override
    {
        return GetFileNameWithoutExtension( path );
    }

    bool Prepare( Tune&, MemoryStream& file ) override { return file.GetSize() > 0; }
};

struct Jukebox
{
    ResourceHolder<Tune> held;
    Vector<ResourceHandle<Tune>> list;
    IdString named;
    ResourceHandle<EntityBlueprint> wreck;

    static void Describe( TypeBuilder<Jukebox>& type )
    {
        type.Field( "held", &Jukebox::held );
        type.Field( "list", &Jukebox::list );
        type.Field( "named", &Jukebox::named ).Serializer<&SerializeResourceName<Tune, IdString>>();
        type.Field( "wreck", &Jukebox::wreck );
    }
};

const bool s_filed = FileResourcePlugin<TunePlugin>() && FileComponents<Jukebox>() &&
                     FileTypes<ResourceHolder<Tune>, ResourceHandle<Tune>>();

struct NamedResourcesTest : BlueprintTest
{
    void WriteJukebox( const std::string& name, const std::string& fields )
    {
        Write( name, "EntityBlueprint\n{\ncomponents\n{\nJukebox\n{\n" + fields + "\n}\n}\n}" );
    }

    template<class ResourceType>
    static ResourceState GetState( const char* name )
    {
        return ResourceManager::Instance()
            ->FindResource( StringHash( name ), GetTypeHash<ResourceType>() )
            ->GetState();
    }
};

TEST_F( NamedResourcesTest, AreLoadedWithTheirBlueprint )
{
    for ( const char* name : { "waltz", "polka", "tango", "march" } )
        Write<Tune>( name, "notes", ".tune" );
    WriteJukebox( "jukebox", "held waltz\nnamed tango\nlist\n{\nResourceHandle_Tune polka\n}" );
    ASSERT_TRUE( GetBlueprint( "jukebox" ) );
    for ( const char* name : { "waltz", "polka", "tango" } )
        EXPECT_EQ( GetState<Tune>( name ), ResourceState::Loaded ) << name;
    EXPECT_EQ( GetState<Tune>( "march" ), ResourceState::Unloaded );
}

TEST_F( NamedResourcesTest, MayBeMissingOrBroken )
{
    Write<Tune>( "scratched", "", ".tune" );
    WriteJukebox( "jukebox_old", "held scratched\nnamed lost" );
    Write<Tune>( "later", "", ".tune" ); // by now the others do not count as changed any more
    EXPECT_TRUE( GetBlueprint( "jukebox_old" ) );
    EXPECT_THAT( reports.TakeAssertions(), testing::ElementsAre( testing::HasSubstr( "'scratched'" ) ) );
    EXPECT_THAT( reports.TakeLines(), testing::Contains( testing::HasSubstr( "names `lost`" ) ) );
    Write<Tune>( "lost", "notes", ".tune" );
    EXPECT_TRUE( Eventually( [] { return GetState<Tune>( "lost" ) == ResourceState::Loaded; } ) );
}

TEST_F( NamedResourcesTest, BlueprintsMayNameEachOther )
{
    WriteJukebox( "jukebox_whole", "wreck jukebox_wreck" );
    WriteJukebox( "jukebox_wreck", "wreck jukebox_whole" );
    EXPECT_TRUE( GetBlueprint( "jukebox_whole" ) );
    WriteJukebox( "jukebox_new", "wreck jukebox_worn" );
    WriteJukebox( "jukebox_worn", "" );
    EXPECT_TRUE( GetBlueprint( "jukebox_new" ) );
    EXPECT_EQ( GetState<EntityBlueprint>( "jukebox_worn" ), ResourceState::Loaded );
    EXPECT_TRUE( GetBlueprint( "jukebox_wreck" ) );
}

} // namespace
