#include "PhysicsTest.h"

#include <engine/world/SavedGame.h>

#include <vorl/blueprint/Spawning.h>
#include <vorl/physics/CharacterControllerComponent.h>

using namespace Vorl;

namespace
{

struct PhysicsRespawning : PhysicsTest
{
    CharacterControllerComponent& GetCharacter()
    {
        return *world->GetComponent<CharacterControllerComponent>( player );
    }

    void Unpack( float height )
    {
        desc.height = height;
        GetCharacter().Unpack( desc );
    }

    void Copy()
    {
        const CharacterControllerComponent copy = GetCharacter();
        const Entity other = SpawnEntity( *world, world->GetLocal( player ) );
        world->AddComponent( other, copy );
        world->RemoveEntity( player );
        player = other;
    }

    void SaveAndLoad( bool isText )
    {
        SavedGame game{ isText };
        auto loaded = MakeUnique<PhysicsWorld>();
        ASSERT_TRUE( game.Save( *world ) && game.Load( *loaded ) );
        world = std::move( loaded );
    }

    /// A new world, in which the player has stood for a while.
    void Start( bool isAtFeet, const Math::Vector3& place )
    {
        world = MakeUnique<PhysicsWorld>();
        world->SpawnGround();
        desc = { .radius = 0.4f, .height = 1, .feet_mode = isAtFeet };
        player = SpawnEntity( *world, { .position = place } );
        world->AddComponent( player, CharacterControllerComponent( desc ) );
    }

    float GetFeet()
    {
        const auto* controller = GetCharacter().GetController();
        return controller->getPosition().y - controller->getFootOffset();
    }

    UniquePtr<PhysicsWorld> world;
    CharacterControllerDesc desc;
    Entity player;
};

} // namespace

TEST_F( PhysicsRespawning, WhoeverIsPutElsewhereStandsThereWhateverElseHappensToHim )
{
    struct Happening
    {
        const char* name;
        std::function<void()> happen;
        float ownFloor = 0.4f; ///< above the marker, for one who stands there already
    };

    const Happening happenings[] = {
        { "nothing", [] {} },
        { "another size", [&] { Unpack( 1.3f ); } },
        { "a new description", [&] { Unpack( 1 ); } },
        { "another scale", [&] { world->GetLocal( player ).scale = Math::Vector3( 1.2f ); } },
        { "a copy", [&] { Copy(); } },
        { "saved as text", [&] { SaveAndLoad( true ); }, 0.2f },
        { "saved as bytes", [&] { SaveAndLoad( false ); }, 0.2f },
    };
    // It is on the ground, below the thin floor of a hut.
    const Math::Vector3 marker{ 20, 0, 0 };
    for ( const bool isAtFeet : { false, true } )
        for ( const auto& [name, happen, ownFloor] : happenings )
            for ( const bool isThere : { false, true } )
            {
                const float floor = isThere ? ownFloor : 0.4f;
                Start( isAtFeet, isThere ? marker : Math::Vector3( -20, 1, 0 ) );
                world->Spawn( { .position = { 20, floor - 0.02f, 0 } },
                    { { .Shapes = { MakeBox( { 6, 0.04f, 6 } ) } } } );
                world->Run( 0.5f );
                world->GetLocal( player ).position = marker;
                happen();
                world->Run( 0.5f );
                EXPECT_NEAR( GetFeet(), floor, 0.01f )
                    << name << ( isAtFeet ? ", at his feet" : "" ) << ( isThere ? ", from there" : "" );
            }
}

TEST_F( PhysicsRespawning, WhoeverIsMovedByHandStandsUpBelowATable )
{
    for ( const bool isAtFeet : { false, true } )
    {
        Start( isAtFeet, { 0, isAtFeet ? 0.f : 1.f, 0 } );
        world->Spawn( { .position = { 3, 0.9f, 0 } }, { { .Shapes = { MakeBox( { 2, 0.04f, 2 } ) } } } );
        world->Run( 0.5f );
        desc.radius = 0.2f;
        Unpack( 0.1f );
        for ( int frame = 0; frame <= 50; ++frame )
        {
            world->GetLocal( player ).position.x += 0.05f;
            if ( frame == 50 )
            {
                desc.radius = 0.4f;
                Unpack( 1 );
            }
            world->Update( 1 / 60.f );
        }
        world->Run( 0.5f );
        EXPECT_NEAR( GetFeet(), 0, 0.01f ) << isAtFeet;
    }
}
