#include <vorl/entity/ComponentSerializer.h>

#include <gtest/gtest.h>

#include <engine/entity/TestComponents.h>
#include <support/ReportRecorder.h>

namespace Vorl
{
namespace
{

TEST( ComponentSerializer, FindsPacksByComponentAndDescription )
{
    ReportRecorder reports;
    Ecs store;
    RegisterTestComponents( store );
    ComponentSerializer serializer;
    serializer.RegisterDirect( store.RequireComponentManager<Label>() );
    const int points = store.GetComponentId<Points>();
    Entity unpacked;
    FuncPack described;
    described.m_componentId = points;
    described.m_typeHash = ToTypeHash( "PointsDesc" );
    described.m_isDirect = false;
    described.m_unpackFunc = [&]( Entity ent, World*, const EntityTemplate* ) { unpacked = ent; };
    serializer.Register( GetTypeHash<Points>(), described );
    EXPECT_EQ( reports.TakeAssertions(), Texts{ "funcPack.m_packFunc" } );

    EXPECT_TRUE( serializer.FindPack( GetTypeHash<Label>() )->m_isDirect );
    for ( const TypeHash type : { GetTypeHash<Points>(), described.m_typeHash } )
        EXPECT_EQ( serializer.FindPack( type )->m_componentId, points );
    EXPECT_FALSE( serializer.FindPack( GetTypeHash<Tag>() ) );
    EXPECT_FALSE( serializer.FindPack( store.GetComponentId<Tag>() ) );

    const Entity ent( 5, 0 );
    EXPECT_TRUE( serializer.Unpack( points, ent, nullptr, nullptr ) );
    EXPECT_EQ( unpacked, ent );
    EXPECT_FALSE( serializer.Unpack( 100, ent, nullptr, nullptr ) );
    EXPECT_EQ( reports.TakeAssertions(), Texts{ "componentId < m_componentConvertionInfoVec.size()" } );
}

} // namespace
} // namespace Vorl
