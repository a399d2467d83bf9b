#include "DecalTest.h"

#include <fstream>

#include <vorl/blueprint/Spawning.h>
#include <vorl/component/LifeTimeSystem.h>
#include <vorl/config/ConfigVariable.h>
#include <vorl/decal/DecalSystem.h>
#include <vorl/scene/MeshComponent.h>

DecalWorld::DecalWorld()
{
    AddSystem<LifeTimeSystem>();
    AddSystem<DecalSystem>();
}

Entity DecalWorld::Ask( const DecalComponent& request, const Math::Transform& place )
{
    const Entity ent = SpawnEntity( *this, place );
    AddComponent( ent, request );
    return ent;
}

Entity DecalWorld::Shoot( const DecalComponent& request, const Math::Transform& place )
{
    const Entities before = GetDecals();
    Ask( request, place );
    Update( cStep );
    Entities added;
    std::ranges::set_difference( GetDecals(), before, std::back_inserter( added ) );
    EXPECT_LE( added.size(), 1 );
    return added.empty() ? Entity() : added.front();
}

Entities DecalWorld::GetDecals()
{
    Entities decals;
    Visit<const MeshComponent>( [&]( Entity ent, const MeshComponent& ) { decals.push_back( ent ); } );
    std::ranges::sort( decals );
    return decals;
}

float DecalWorld::GetAlpha( Entity decal )
{
    const auto* const mesh = GetComponent<const MeshComponent>( decal );
    const auto alpha = mesh ? mesh->GetCustomParameters().Find( "cAlpha" ) : std::span<const float>();
    return alpha.empty() ? NAN : alpha.front();
}

DecalTest::DecalTest()
{
    std::filesystem::create_directory( data / "scripts/decals" );
    std::ofstream file( table );
    for ( const auto& [group, blueprint] : { std::pair{ "large 50", crater }, { "small 10", hole },
              { "tiny 5", scratch }, { "shallow 10", dent } } )
        file << group << "\n{\n" << blueprint.GetString() << " \"\"\n}\n";
}

DecalTest::~DecalTest()
{
    for ( const char* variable : m_configured )
        GetConfigVarRegistry()->Find( variable )->ResetToDefault();
}

IdString DecalTest::AddBlueprint( const std::string& name, const std::string& components )
{
    static int s_count = 0;
    const std::string unique = name + std::to_string( ++s_count );
    WriteBlueprint( unique, "MeshComponent\n{\n}\n" + components );
    return unique.c_str();
}

void DecalTest::Configure( const char* variable, const char* value )
{
    ASSERT_TRUE( GetConfigVarRegistry()->Find( variable )->SetFromString( value ) );
    m_configured.push_back( variable );
}
