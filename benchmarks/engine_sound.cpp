// needs: zar_vfs
#include <fstream>

#include <benchmark/benchmark.h>
#include <support/TemporaryFolder.h>
#include <zar/sound/SoundFiles.h>

#include <vorl/concurrent/Executor.h>
#include <vorl/reflection/TypeRegistrar.h>
#include <vorl/resource/ResourceManager.h>
#include <vorl/sound/IsAudibleSystem.h>
#include <vorl/sound/SoundComponents.h>
#include <vorl/sound/SoundLibrary.h>
#include <vorl/sound/SoundSystem.h>
#include <vorl/sound/detail/AudioNull.h>
#include <vorl/vfs/DiskArchive.h>
#include <vorl/vfs/Vfs.h>
#include <vorl/world/TransformComponent.h>

namespace Vorl
{
namespace
{

constexpr int cEntities = 20000;

/// A device that plays nothing, and so many entities in earshot whose clicks are over.
struct Setting
{
    Setting()
    {
        GetTypeRegistrar().RunAll( GetTypeRegistry() );
        std::ofstream( folder / "tone.wav" ) << SoundFiles::MakeWav( SoundFiles::Tone( 440, 1000 ) );
        std::ofstream( folder / "click.sound" ) << "SoundDefResource\n{\nstreamed 0\nreference_distance 10\n"
                                                   "sample_files\n{\ntone.wav\n}\n}\n";
        vfs.AddAndWait( VfsMountRequest{ .mounts = { { "", MakeShared<DiskArchive>( folder / "" ) } } } );
        audio.Initialize( { .soundEnabled = false } );
        ResourceManager::Instance()->Initialize( &vfs );

        world.AddSystem<IsAudibleSystem>();
        world.AddSystem<SoundSystem>();
        world.AddComponent<TransformComponent>( world.CreateEntity() );
        const Entity ears = world.CreateEntity();
        world.AddComponent( ears, EarsComponent() );
        world.AddComponent<TransformComponent>( ears );
        for ( int i = 0; i < cEntities; ++i )
        {
            const Entity ent = world.CreateEntity();
            world.AddComponent( ent, SoundComponent{ "click" } );
            world.AddComponent<TransformComponent>( ent )->world.position.x = 10 + float( i ) / cEntities;
        }
        for ( int frame = 0; frame < 10; ++frame )
            Update();
    }

    ~Setting() { ResourceManager::Instance()->Shutdown(); }

    void Move()
    {
        world.Visit<TransformComponent>(
            [this]( Entity, TransformComponent& place ) { place.world.position.y = float( ++moves % 8 ); } );
    }

    void Update()
    {
        world.Update( 0.01f, GetInlineExecutor() );
        audio.OnTick( 0.01f );
        library.Update( 0.01f );
    }

    TemporaryFolder folder;
    Vfs vfs;
    AudioNull audio{ &vfs };
    SoundLibrary library{ audio };
    World world;
    unsigned moves = 0;
};

/// What there is to compare with: the entities only move.
void MoveOnly( benchmark::State& state )
{
    Setting setting;
    for ( auto _ : state )
        setting.Move();
}

void MoveWithSoundsThatAreOver( benchmark::State& state )
{
    Setting setting;
    for ( auto _ : state )
    {
        setting.Move();
        setting.Update();
    }
}

BENCHMARK( MoveOnly )->Unit( benchmark::kMillisecond );
BENCHMARK( MoveWithSoundsThatAreOver )->Unit( benchmark::kMillisecond );

} // namespace
} // namespace Vorl
