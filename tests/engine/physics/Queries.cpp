#include "PhysicsTest.h"

#include <platform/physx/PxConvexMesh.h>
#include <platform/physx/PxHeightField.h>
#include <vorl/physics/physx/PhysxMesh.h>
#include <vorl/physics/physx/PhysxUtils.h>
#include <vorl/resource/ResourceManager.h>

using namespace Vorl;
using namespace physx;
using testing::ElementsAre;
using testing::HasSubstr;

namespace
{

constexpr PxFilterData cAll = MakeQueryFilter( ~0u );

/// Three cubes of size 1 on the x axis, at 2, 4 and 6.
struct PhysicsQueries : PhysicsTest
{
    PhysicsQueries()
    {
        for ( const float x : { 2, 4, 6 } )
            cubes.push_back(
                world.Spawn( { .position = { x, 0, 0 } }, { { .Shapes = { MakeBox( { 1, 1, 1 } ) } } } ) );
        world.Update( 0 );
    }

    PhysicsBatchQuery& Make( PhysicsQueryKind kind, std::uint32_t maxQueries = 8, std::uint32_t maxHits = 16 )
    {
        return *world.GetScene().CreateBatchQuery( maxQueries, maxHits, kind );
    }

    static std::vector<int> Execute( PhysicsBatchQuery& batch )
    {
        batch.Execute();
        std::vector<int> counts;
        for ( const PhysicsQueryResult& result : std::span( batch.GetResults(), batch.GetNbResults() ) )
        {
            EXPECT_EQ( result.hits != nullptr, result.count > 0 );
            counts.push_back( int( result.count ) );
        }
        return counts;
    }

    PhysicsWorld world;
    Vector<Entity> cubes;
};

std::string ToFile( char mark, const std::vector<char>& cooked )
{
    return mark + std::string( cooked.begin(), cooked.end() );
}

} // namespace

TEST( QueryFilter, HidesOtherGroupsTheOwnerAndTheExcluded )
{
    const std::pair<PxFilterData, PxQueryHitType::Enum> cases[] = {
        { { 6, 8, cNoExclusion }, PxQueryHitType::eBLOCK }, { { 3, 8, cNoExclusion }, PxQueryHitType::eNONE },
        { { 6, 7, cNoExclusion }, PxQueryHitType::eNONE }, { { 6, 8, 3 }, PxQueryHitType::eNONE },
        { { 6, 8, 4 }, PxQueryHitType::eBLOCK } };
    for ( const auto& [shape, expected] : cases )
        EXPECT_EQ( QueryPreFilter( { 4, 7, 3 }, shape, 0 ), expected );
    EXPECT_EQ( QueryPreFilter( { 4, 7, cNoExclusion }, cases[0].first, PxHitFlag::eMESH_MULTIPLE ),
        PxQueryHitType::eTOUCH );
}

TEST_F( PhysicsQueries, RaysLeadToEntitiesAndYieldOneFewerThanAskedForSeveral )
{
    PhysicsBatchQuery& rays = Make( PhysicsQueryKind::Raycast );
    for ( const std::uint32_t maxHits : { 1, 3, 9 } )
        rays.Raycast( {}, { 1, 0, 0 }, 10, maxHits, cAll, &cubes );
    rays.Raycast( {}, { 1, 0, 0 }, 10, 1, MakeQueryFilter( ~0u, cubes[0] ), nullptr );
    ASSERT_THAT( Execute( rays ), ElementsAre( 1, 2, 3, 1 ) );
    const PhysicsQueryResult* results = rays.GetResults();
    EXPECT_EQ( results[0].userData, &cubes );
    EXPECT_EQ( results[0].hits->GetEntity(), cubes[0] );
    EXPECT_EQ( results[0].hits->sceneUserData, static_cast<World*>( &world ) );
    EXPECT_THAT( results[1].hits[1].position, IsAt( 3.5, 0, 0, 1e-4 ) );
    EXPECT_TRUE( results[1].hasDroppedHits && !results[2].hasDroppedHits && rays.HasDroppedHits() );
    EXPECT_EQ( results[3].hits->GetEntity(), cubes[1] );
    EXPECT_THAT( Execute( rays ), ElementsAre() );
    EXPECT_TRUE( !results[0].hits && !results[0].count && !rays.HasDroppedHits() );
}

TEST_F( PhysicsQueries, WrongQueriesAreReportedAndKeepTheirPlace )
{
    PhysicsBatchQuery& rays = Make( PhysicsQueryKind::Raycast, 4 );
    rays.Raycast( {}, { 1, 0, 0 }, 0, 1, cAll, nullptr );
    rays.Raycast( {}, { 1, 0, 0 }, 9, 0, cAll, nullptr );
    rays.Overlap( *MakeBox( { 9, 9, 9 } ), {}, {}, 1, cAll, nullptr );
    for ( int i = 0; i < 2; ++i )
        rays.Raycast( {}, { 1, 0, 0 }, 9, 1, cAll, nullptr );
    EXPECT_THAT( reports.TakeAssertions(),
        ElementsAre( "maxDist > 0.f", "maxHits > 0", "kind == m_kind", "m_raysShot < m_maxResults" ) );
    EXPECT_THAT( Execute( rays ), ElementsAre( 0, 0, 0, 1 ) );
    EXPECT_TRUE( rays.HasDroppedHits() );
}

TEST_F( PhysicsQueries, AFullBufferKeepsWhatFits )
{
    PhysicsBatchQuery& overlaps = Make( PhysicsQueryKind::Overlap, 4, 5 );
    for ( const std::uint32_t maxHits : { 1, 3, 3, 3 } )
        overlaps.Overlap( *MakeBox( { 20, 1, 1 } ), {}, {}, maxHits, cAll, nullptr );
    reports.TakeLines();
    EXPECT_THAT( Execute( overlaps ), ElementsAre( 1, 3, 1, 0 ) );
    EXPECT_EQ( reports.TakeLines(), Texts( 2, "More raytrace hits detected then buffer could contain" ) );
}

TEST_F( PhysicsQueries, ShapesStandAtTheirPoseUnderATransform )
{
    const auto box = MakeBox( { 0.2f, 0.5f, 0.2f }, { 0, -0.25f, 0 } );
    PhysicsSphereShape sphere;
    sphere.r = 0.1f;
    PhysicsCapsuleShape capsule;
    capsule.r = capsule.half_height = 0.25f;
    capsule.position = { 0, -1, 0 };
    const Math::Transform transform{ cUpright, {}, { 1, 2, 3 } };

    PhysicsBatchQuery& sweeps = Make( PhysicsQueryKind::Sweep );
    for ( const PhysicsShape* shape : std::initializer_list<PhysicsShape*>{ box.get(), &sphere, &capsule } )
        sweeps.SweepTransformed( *shape, transform, { 1, 0, 0 }, 9, 1, cAll, nullptr );
    sweeps.Sweep( sphere, { 1.5f, 0, 0 }, {}, { 0, 1, 0 }, 9, 1, cAll, nullptr );
    sweeps.Sweep( PhysicsShape(), {}, {}, { 1, 0, 0 }, 9, 1, cAll, nullptr );
    ASSERT_THAT( Execute( sweeps ), ElementsAre( 1, 1, 1, 1, 0 ) );
    const float distances[] = { 0.5f, 1.2f, 1.25f, -0.1f };
    for ( int i = 0; i < 4; ++i )
    {
        EXPECT_NEAR( sweeps.GetResults()[i].hits->distance, distances[i], 1e-3f );
        EXPECT_THAT( sweeps.GetResults()[i].hits->normal, IsAt( -1, 0, 0, 1e-2 ) );
    }

    PhysicsPlaneShape plane;
    plane.position = { 1.5f, 0, 0 };
    PhysicsBatchQuery& overlaps = Make( PhysicsQueryKind::Overlap );
    overlaps.OverlapTransformed( capsule, transform, 9, cAll, nullptr );
    overlaps.OverlapTransformed( capsule, { cUpright, {}, { 1, 2, 7 } }, 9, cAll, nullptr );
    overlaps.OverlapTransformed( plane, { .scale = { 3, 1, 1 } }, 9, cAll, nullptr );
    overlaps.OverlapTransformed( plane, { .scale = { -3, 1, 1 } }, 9, cAll, nullptr );
    EXPECT_THAT( Execute( overlaps ), ElementsAre( 1, 2, 2, 3 ) );
}

TEST_F( PhysicsQueries, AShapeIsFoundInItsOwnGroupOrItsObjects )
{
    const auto upper = MakeBox( { 1, 1, 1 }, { 0, 2, 0 } );
    upper->group_id = 2;
    upper->flags = PhysicsShape::cTrigger;
    world.Spawn(
        { .position = { 2, 2, 0 } }, { { .group_id = 4, .Shapes = { upper, MakeBox( { 1, 1, 1 } ) } } } );
    world.Update( 0 );
    for ( const auto& [group, top] : { std::pair{ 2, 4.5f }, { 4, 2.5f }, { 0, 0.5f } } )
        EXPECT_NEAR(
            world.Cast( { 2, 9, 0 }, cDown, MakeQueryFilter( 1u << group ) ).position.y, top, 1e-4f );
}

TEST_F( PhysicsQueries, MeshesComeFromFilesAndAQueuedQueryHoldsIts )
{
    const std::vector<PxVec3> corners{ { 0, 0, 0 }, { 3, 0, 0 }, { 0, 1, 0 }, { 0, 0, 1 } };
    Write( "wedge.nxs", ToFile( 'V', cookConvexMesh( corners ) ) );
    Write( "field.nxs", ToFile( 'H', cookHeightField( 2, 2, std::vector( 4, 1.f ) ) ) );
    PhysicsMeshShape mesh;
    mesh.mesh = "wedge.nxs";
    PhysicsBatchQuery& overlaps = Make( PhysicsQueryKind::Overlap );
    overlaps.Overlap( mesh, {}, {}, 9, cAll, nullptr );
    const auto wedge = ResourceManager::Instance()->Load<PhysxMesh>( "wedge.nxs" );
    EXPECT_EQ( wedge->GetMeshType(), 1u );
    ASSERT_TRUE( wedge->Read( ToFile( 'H', cookHeightField( 2, 2, std::vector( 4, 9.f ) ) ) ) );
    EXPECT_THAT( Execute( overlaps ), ElementsAre( 1 ) );

    PhysicsHeightFieldShape field;
    field.mesh = mesh.mesh = "field.nxs";
    field.scale = { 2, 0.5f, 3 };
    EXPECT_EQ( ToPxGeometry( field )->getBounds( {} ).maximum, ( PxVec3{ 2, 0.5f, 3 } ) );
    EXPECT_FALSE( ToPxGeometry( mesh ) );
    field.mesh = "none.nxs";
    EXPECT_FALSE( ToPxGeometry( field ) );
    EXPECT_THAT( reports.TakeAssertions(),
        ElementsAre( HasSubstr( "names the height field `field.nxs`" ),
            "ERROR: trying to load: PhysxMesh='none.nxs', but it does NOT exist!" ) );
    Write( "hull.nxs", ToFile( 'V', cookConvexMesh( corners ) ) );
    field.mesh = "hull.nxs";
    EXPECT_FALSE( ToPxGeometry( field ) );
    EXPECT_THAT( reports.TakeAssertions(), ElementsAre( HasSubstr( "names `hull.nxs`" ) ) );
}
