#include <vorl/entity/ComponentIdRegistry.h>

#include <gmock/gmock.h>

#include <support/ReportRecorder.h>
#include <vorl/entity/Ecs.h>
#include <vorl/reflection/TypeBuilder.h>

namespace Vorl
{
namespace
{

struct Door
{
    struct Opened
    {
        char percent = 0;
    };
};

struct Chest
{
    struct Opened
    {
        double loot[8]{};
    };
};

const std::array s_earlyIds = []
{
    ComponentIdRegistry ids;
    return std::array{
        ids.GetOrAssignId<Door>(), ids.GetOrAssignId<Chest>(), ids.GetOrAssignId<const Door>() };
}();

TEST( ComponentIdRegistry, WorksBeforeMain )
{
    EXPECT_EQ( s_earlyIds, ( std::array{ 0, 1, 0 } ) );
}

TEST( ComponentIdRegistry, RefusesASecondTypeOfOneName )
{
    ReportRecorder reports;
    Ecs store;
    store.RegisterComponent<Door::Opened>();
    const Entity ent = store.CreateEntityWith( Door::Opened() );
    store.RegisterComponent<Chest::Opened>();
    EXPECT_FALSE( store.GetComponent<Chest::Opened>( ent ) );
    EXPECT_FALSE( Ecs( store ).GetComponent<Chest::Opened>( ent ) );
    EXPECT_FALSE( store.IsComponentRegistered<Chest::Opened>() );
    EXPECT_TRUE( store.GetComponent<Door::Opened>( ent ) );
    EXPECT_THAT( reports.TakeAssertions(),
        testing::ElementsAre( testing::ContainsRegex( "Door::Opened.*Chest::Opened" ) ) );
}

} // namespace
} // namespace Vorl
