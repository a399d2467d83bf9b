#include "DecalTest.h"

#include <engine/world/SavedGame.h>
#include <support/Converter.h>

#include <vorl/blueprint/Spawning.h>
#include <vorl/component/FadeRequests.h>

namespace
{

/// The sample yard, as the converter writes it. Its post stands from 92 to 108 in x, and from 42 to 58 in z.
struct DecalYard : DecalTest
{
    void BuildYard( World& world )
    {
        const ConvertedScene yard = ConvertedSample( "yard.fbx" );
        for ( const std::string part : { "yard_ground_collision", "yard_Post_Collision" } )
        {
            Write( part + ".nxs", yard.Read( part + ".nxs" ) );
            WriteBlueprint( part, "PhysicsDesc\n{\nobjects\n{\nPhysicsObjectDesc\n{\ntype static\nShapes\n{\n"
                                  "PhysicsMeshShape\n{\nmesh " +
                                      part + ".nxs\n}\n}\n}\n}\n}" );
            SpawnFromBlueprint( world, part.c_str(), {} );
        }
    }
};

/// An impact where a shot ends, with its Y axis out of the surface. Games flip some, so that not all look the same.
Math::Transform Aim( DecalWorld& world, const Vector3& muzzle, const Vector3& direction, float flip = 1 )
{
    const PhysicsQueryHit hit = world.Cast( muzzle, direction );
    Math::Transform impact{
        .position = hit.actor ? hit.position : muzzle + direction * 100, .scale = { flip, 1, 1 } };
    impact.LookAlong( hit.actor ? hit.normal : -direction );
    impact.orientation.RotateDegrees( { 0, 0, 1 }, -90 );
    return impact;
}

DecalComponent Mark( IdString blueprint )
{
    return { .blueprint = blueprint, .scale = Vector3( 4 ), .always_up = false };
}

} // namespace

TEST_F( DecalYard, ShotsLeaveHolesThatReplaceEachOtherAndFadeAlsoAfterALoad )
{
    DecalWorld world;
    BuildYard( world );
    world.Run( 0.125f );
    const Math::Transform ground = Aim( world, { -170, 50, 30 }, cDown );
    const Math::Transform meadow = Aim( world, { 210, 50, -80 }, cDown );
    const Math::Transform post = Aim( world, { 50, 100, 50 }, { 1, 0, 0 }, -1 );
    const Math::Transform postTop = Aim( world, { 100, 200, 50 }, cDown );
    ASSERT_GT( std::abs( ground.position.y ), 5 ); // it is hilly

    const Entity inGround = world.Shoot( Mark( hole ), ground ), inPost = world.Shoot( Mark( hole ), post );
    EXPECT_LT( ( world.GetPlace( inGround ).position - ground.position ).Length(), 0.1f );
    EXPECT_THAT( world.GetPlace( inPost ).position, IsAt( 92, 100, 50, 0.01 ) );
    EXPECT_THAT( RotateVector( world.GetPlace( inPost ).orientation, { 0, 1, 0 } ), IsAt( -1, 0, 0, 1e-3 ) );
    EXPECT_FALSE( world.Shoot( Mark( hole ), Aim( world, { 0, 50, 0 }, { 0, 1, 0 } ) ).IsValid() );
    world.Run( 1 );

    // One is half gone, three are appearing, one waits for its rays, and one has just been removed.
    const Entity blast = world.Shoot( Mark( crater ), ground );
    const Entity label = world.Shoot( Mark( sign ), postTop );
    const Entity puddle = world.Shoot( Mark( splash ), meadow );
    world.Run( 0.125f );
    world.RemoveEntity( world.Shoot( Mark( crater ), meadow ) );
    world.Ask( Mark( scratch ), meadow );

    for ( const bool isText : { false, true } )
    {
        SavedGame game{ isText };
        DecalWorld loaded;
        reports.TakeLines();
        ASSERT_TRUE( game.Save( world ) && game.Load( loaded ) );
        EXPECT_THAT( reports.TakeLines(), IsEmpty() );
        EXPECT_EQ( loaded.GetAlpha( inGround ), 0.5f );
        for ( const Entity decal : { inPost, blast, label, puddle } )
            EXPECT_EQ( loaded.GetAlpha( decal ), 1 );

        loaded.Run( 0.5f );
        EXPECT_FALSE( loaded.IsAlive( inGround ) );
        EXPECT_EQ( loaded.GetDecals().size(), 5 ); // with the scratch
        EXPECT_FALSE( loaded.Shoot( Mark( hole ), ground ).IsValid() );
        EXPECT_TRUE( loaded.Shoot( Mark( hole ), post ).IsValid() );
        for ( const Entity decal : { blast, label } )
            loaded.SendEventTo( decal, FadeEntityOutRequest{ { decal }, 1 } );
        loaded.Run( 1.25f );
        EXPECT_EQ( loaded.GetAlpha( puddle ), 0.75f );
        loaded.Run( 0.75f );
        for ( const Entity decal : { inPost, blast, label, puddle } )
            EXPECT_FALSE( loaded.IsAlive( decal ) );
        EXPECT_EQ( loaded.GetDecals().size(), 2 );
    }
}
