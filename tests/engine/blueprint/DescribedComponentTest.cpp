#include <engine/blueprint/BlueprintTest.h>

#include <vorl/blueprint/DescribedComponent.h>

using namespace Vorl;

namespace
{

struct FuseLengthDesc
{
    int length = 0;

    static void Describe( TypeBuilder<FuseLengthDesc>& type )
    {
        type.Field( "length", &FuseLengthDesc::length );
    }
};

struct FuseSpeedDesc
{
    int speed = 0;

    static void Describe( TypeBuilder<FuseSpeedDesc>& type ) { type.Field( "speed", &FuseSpeedDesc::speed ); }
};

struct Fuse
{
    int length = 1;
    int speed = 1;

    void Unpack( const FuseLengthDesc& description ) { length = description.length; }

    void Unpack( const FuseSpeedDesc& description ) { speed = description.speed; }

    void Pack( FuseLengthDesc& description ) const { description.length = length; }

    void Pack( FuseSpeedDesc& description ) const { description.speed = speed; }

    static void Describe( TypeBuilder<Fuse>& type )
    {
        type.Field( "length", &Fuse::length );
        type.Field( "speed", &Fuse::speed );
    }
};

const bool s_filed = FileTypes<FuseLengthDesc, FuseSpeedDesc>() &&
                     FileComponents<DescribedComponentManager<Fuse, FuseLengthDesc, FuseSpeedDesc>>();

using DescribedComponentTest = BlueprintTest;

TEST_F( DescribedComponentTest, TemplatesHoldDescriptionsOrTheComponent )
{
    const std::string whole = "Fuse\n{\nlength 2\nspeed 3\n}\n";
    const std::string length = "FuseLengthDesc\n{\nlength 5\n}\n";
    const std::string speed = "FuseSpeedDesc\n{\nspeed 7\n}\n";

    const struct
    {
        std::string base;
        std::string own;
        std::pair<int, int> expected;
    } cases[] = {
        { "", whole, { 2, 3 } },
        { "", length, { 5, 1 } },
        { length, speed, { 5, 7 } },
        { "", whole + speed, { 2, 7 } },
        { whole, length, { 5, 3 } },
        { length, whole, { 2, 3 } },
    };

    World world;
    std::vector<std::pair<int, int>> announced;
    world.GetStore().GetCreatedCallbacks<Fuse>().Add(
        [&]( Entity, void* fuse ) {
            announced.emplace_back( static_cast<Fuse*>( fuse )->length, static_cast<Fuse*>( fuse )->speed );
        } );
    int number = 0;
    for ( const auto& [base, own, expected] : cases )
    {
        const std::string name = "fuse_" + std::to_string( number++ );
        Write( name + "_base", "EntityBlueprint\n{\ncomponents\n{\n" + base + "}\n}" );
        Write( name, "EntityBlueprint\n{\nbase_blueprint " + name + "_base\ncomponents\n{\n" + own + "}\n}" );
        const Entity ent = SpawnFromBlueprint( world, name.c_str(), {} );
        EntityTemplate packed;
        PackEntity( world, ent, packed );
        SpawnFromTemplate( world, packed, {} );
        EXPECT_THAT( std::exchange( announced, {} ), testing::ElementsAre( expected, expected ) ) << name;
    }
}

TEST_F( DescribedComponentTest, ComeTogetherWithTheOthers )
{
    World world;
    int moves = 0;
    world.GetStore().RequireComponentManager<Points>().m_movedCallbacks.Add(
        [&]( Entity, void*, void* ) { ++moves; } );
    EntityTemplate source;
    source.AddComponent<Points>();
    source.AddComponent<FuseSpeedDesc>();
    EXPECT_NE( world.GetComponent<Fuse>( SpawnFromTemplate( world, source, {} ) ), nullptr );
    EXPECT_EQ( moves, 0 );
}

} // namespace
