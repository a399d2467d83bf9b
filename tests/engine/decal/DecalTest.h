#pragma once

#include <engine/physics/PhysicsTest.h>

#include <vorl/decal/DecalComponent.h>

using namespace Vorl;
using Math::Vector3;
using testing::ElementsAre;
using testing::IsEmpty;

using Entities = std::vector<Entity>;

/// A world in which decals come and go.
struct DecalWorld : PhysicsWorld
{
    static constexpr float cStep = 0.125f;

    DecalWorld();

    void Run( float seconds ) { PhysicsWorld::Run( seconds, cStep ); }

    /// The entity that asks.
    Entity Ask( const DecalComponent& request, const Math::Transform& place );

    /// Asks and runs a frame. The decal that has come of it, if any.
    Entity Shoot( const DecalComponent& request, const Math::Transform& place );

    Entity Shoot( IdString blueprint, float x = 0 )
    {
        return Shoot( { .blueprint = blueprint }, { .position = { x, 0, 0 } } );
    }

    /// All that have a mesh, sorted.
    Entities GetDecals();

    float GetAlpha( Entity decal );

    Math::Transform GetPlace( Entity ent ) { return GetWorldTransform( ent ); }
};

/// Blueprints with a mesh, in groups of rising limits but for the last two.
struct DecalTest : PhysicsTest
{
    DecalTest();
    ~DecalTest() override;

    /// Writes a blueprint with a mesh under a name that no other test has.
    IdString AddBlueprint( const std::string& name, const std::string& components = {} );

    /// Until the end of the test.
    void Configure( const char* variable, const char* value );

    const IdString scratch = AddBlueprint( "scratch" ); ///< 5
    const IdString hole = AddBlueprint( "hole" );       ///< 10
    const IdString dent = AddBlueprint( "dent" );       ///< 10 too, in a group of its own
    const IdString crater = AddBlueprint( "crater" );   ///< 50
    const IdString sign = AddBlueprint( "sign" );       ///< in no group
    const IdString splash = AddBlueprint( "splash", "LifeTimeDesc\n{\ntime 3\n}" ); ///< in none either
    const std::string table = data / "scripts/decals/decal_limits.kvp";

private:
    std::vector<const char*> m_configured = {};
};
