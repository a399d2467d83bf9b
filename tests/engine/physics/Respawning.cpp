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

    /// From where he stood to where he was put.
    void GoThereInAPause()
    {
        constexpr int cSteps = 64;
        const Math::Vector3 way = world->GetLocal( player ).position - stood;
        for ( int i = 1; i <= cSteps; ++i )
        {
            world->GetLocal( player ).position = stood + way * ( float( i ) / cSteps );
            world->Update( 0 );
        }
    }

    /// A new world with the player.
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
    Math::Vector3 stood;
};

} // namespace

TEST_F( PhysicsRespawning, WhoeverIsPutElsewhereStandsThereWhateverElseHappensToHim )
{
    const std::pair<const char*, std::function<void()>> happenings[] = {
        { "nothing", [] {} },
        { "another size", [&] { Unpack( 1.3f ); } },
        { "a new description", [&] { Unpack( 1 ); } },
        { "another scale", [&] { world->GetLocal( player ).scale = Math::Vector3( 1.2f ); } },
        { "a copy", [&] { Copy(); } },
        { "saved as text", [&] { SaveAndLoad( true ); } },
        { "a pause, saved as text", [&] { GoThereInAPause(), SaveAndLoad( true ); } },
        { "another size, saved as bytes", [&] { Unpack( 1.3f ), SaveAndLoad( false ); } },
    };

    struct Case
    {
        const char* name;
        Math::Vector3 start, marker;
        float floor; ///< the height of a thin one there
    };

    const Case cases[] = { { "below the floor of a hut", { -20, 1, 0 }, { 20, 0, 0 }, 0.4f },
        { "below a low floor that he stands on", { 20, 0, 0 }, { 20, 0, 0 }, 0.2f },
        { "on a floor that he stands on", { 20, 3, 0 }, { 20, 3, 0 }, 3 } };
    for ( const Case& put : cases )
        for ( const bool isAtFeet : { false, true } )
            for ( const auto& [name, happen] : happenings )
            {
                Start( isAtFeet, put.start );
                world->Spawn( { .position = { 20, put.floor - 0.02f, 0 } },
                    { { .Shapes = { MakeBox( { 6, 0.04f, 6 } ) } } } );
                world->Run( 0.5f );
                stood = std::exchange( world->GetLocal( player ).position, put.marker );
                happen();
                world->Run( 0.5f );
                EXPECT_NEAR( GetFeet(), put.floor, 0.01f )
                    << put.name << ", " << name << ( isAtFeet ? ", at his feet" : "" );
            }
}

TEST_F( PhysicsRespawning, WhoeverIsMovedByHandStandsUpBelowATable )
{
    constexpr float cStair = 0.3f;
    for ( const bool isAtFeet : { false, true } )
    {
        Start( isAtFeet, { 0, 1, 0 } );
        world->Spawn( {}, { { .Shapes = { MakeBox( { 3, 2 * cStair, 3 } ) } } } );
        world->Spawn( { .position = { 3, 0.9f, 0 } }, { { .Shapes = { MakeBox( { 2, 0.04f, 2 } ) } } } );
        desc.radius = 0.1f;
        Unpack( 0.1f );
        world->Run( 1 );
        for ( const Math::Vector3& way :
            { Math::Vector3( 0.9f, 0, 0 ), { 0.8f, -cStair, 0 }, { 0.8f, 0, 0 } } )
        {
            world->Update( 1 / 60.f );
            world->GetLocal( player ).position += way;
        }
        desc.radius = 0.4f;
        Unpack( 1 );
        world->Run( 0.5f );
        EXPECT_NEAR( GetFeet(), 0, 0.01f ) << isAtFeet;
    }
}
