#include "EffectWorlds.h"

#include <fstream>
#include <list>

#include <gtest/gtest.h>

#include <engine/particle/ParticleStage.h>

#include <vorl/base/LogicTimer.h>
#include <vorl/blueprint/BlueprintComponent.h>
#include <vorl/component/LifeTimeSystem.h>
#include <vorl/effect/DissolveSystem.h>
#include <vorl/effect/EffectSystem.h>
#include <vorl/io/MemoryStream.h>
#include <vorl/serialization/BinarySerializer.h>
#include <vorl/serialization/TextSerializer.h>
#include <vorl/world/TransformsSynchronizeSystem.h>

namespace Vorl
{

namespace
{

std::list<TemporaryFolder> g_folders;

struct Studio final : testing::Environment
{
    void SetUp() override
    {
        InitTaskScheduler();
        ParticleStudio::Get();
    }

    void TearDown() override
    {
        ParticleStudio::Get().Close();
        g_folders.clear();
        ShutdownTaskScheduler();
    }
};

testing::Environment* const s_studio = testing::AddGlobalTestEnvironment( new Studio );

} // namespace

void AddFiles( const Files& files )
{
    const TemporaryFolder& folder = g_folders.emplace_back();
    for ( const auto& [name, bytes] : files )
        std::ofstream( folder / name ) << bytes;
    ParticleStudio::Get().vfs->AddAndWait(
        VfsMountRequest{ .mounts = { { "", MakeShared<DiskArchive>( folder / "" ) } } } );
}

void AddBlueprints( Files blueprints )
{
    for ( auto& [name, text] : blueprints )
    {
        name += ".blueprint";
        text = Unfold( "EntityBlueprint { components {" + text + "} }" );
    }
    AddFiles( blueprints );
}

void SaveAndLoad( World& saved, World& loaded, bool asText )
{
    PTree tree;
    MemoryStream stream;
    TextSerializer textWriter( tree, TextSerializer::Mode::Writing );
    BinarySerializer binaryWriter( stream, BinarySerializer::Mode::Writing );
    ASSERT_TRUE( asText ? saved.Save( textWriter ) : saved.Save( binaryWriter ) );

    LogicTimer::Advance( 3'600'000'000 );
    stream.Seek( 0, SeekOrigin::Start );
    TextSerializer textReader( std::as_const( tree ) );
    BinarySerializer binaryReader( stream, BinarySerializer::Mode::Reading );
    ASSERT_TRUE( asText ? loaded.Load( textReader ) : loaded.Load( binaryReader ) );
}

std::vector<Entity> FindAll( const World& world, UtfStringView blueprint )
{
    std::vector<Entity> found;
    world.Visit<BlueprintComponent>(
        [&]( Entity ent, const BlueprintComponent& origin )
        {
            if ( origin.blueprint.resource->GetName() == blueprint )
                found.push_back( ent );
        } );
    return found;
}

void AddEffectSystems( World& world )
{
    world.AddSystem<TransformsSynchronizeSystem>();
    world.AddSystem<LifeTimeSystem>();
    world.AddSystem<EffectSystem>();
    world.AddSystem<DissolveSystem>();
}

void RunFrames( World& world, int frames, float step )
{
    while ( frames-- )
    {
        LogicTimer::Advance( std::llround( step * 1e6 ) );
        world.Update( step );
    }
}

} // namespace Vorl
