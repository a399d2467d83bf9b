#include <gtest/gtest.h>

#include <support/ReportRecorder.h>
#include <vorl/event/EntityEventBase.h>
#include <vorl/io/MemoryStream.h>
#include <vorl/serialization/BinarySerializer.h>
#include <vorl/world/FileComponents.h>
#include <vorl/world/World.h>

namespace Vorl
{
namespace
{

// All that a feature needs: a component with a run-time member, an event for an entity, and a system.

struct BellComponent
{
    int rings = 0;
    std::function<void()> onRing;

    static void Describe( auto& type ) { type.RestIsRunTime().Field( "rings", &BellComponent::rings ); }
};

struct RingRequest : EntityEventBase
{
};

class BellSystem final : public SelfAware<BellSystem, System>
{
    void Init( World& world ) override
    {
        SetAccess( world.GetSignature<BellComponent>(), {} );
        SubscribeToBoth<RingRequest>( [this]( const RingRequest& request ) { Ring( request.entity ); } );
    }

    void Ring( Entity ent )
    {
        if ( BellComponent* const bell = GetWorld().GetComponent<BellComponent>( ent ) )
            if ( ++bell->rings; bell->onRing )
                bell->onRing();
    }
};

const bool s_filed = FileComponents<BellComponent>();

TEST( SmallFeature, WorksInEveryWorldAndIsSaved )
{
    ReportRecorder reports;
    GetTypeRegistrar().RunAll( GetTypeRegistry() );
    World world;
    world.AddSystem<BellSystem>();
    int heard = 0;
    const Entity bell = world.CreateEntity();
    world.AddComponent( bell, BellComponent{ 10, [&] { ++heard; } } );
    world.SendEventTo( bell, RingRequest{ { bell } } );
    world.Update( 0, GetInlineExecutor() );
    EXPECT_EQ( heard, 1 );

    MemoryStream stream;
    BinarySerializer writer( stream, SerializationArchive::Mode::Writing );
    EXPECT_TRUE( world.Save( writer ) );
    stream.Seek( 0, SeekOrigin::Start );
    BinarySerializer reader( stream, SerializationArchive::Mode::Reading );
    World loaded;
    loaded.AddSystem<BellSystem>();
    ASSERT_TRUE( loaded.Load( reader ) );
    loaded.SendEvent( RingRequest{ { bell } } );
    loaded.Update( 0, GetInlineExecutor() );
    EXPECT_EQ( loaded.GetComponent<BellComponent>( bell )->rings, 12 );
    EXPECT_EQ( heard, 1 );
}

} // namespace
} // namespace Vorl
