#include <engine/scene/SceneTest.h>

#include <OgreDefaultHardwareBufferManager.h>

#include <contrib/ogre/material/TestLibrary.h>
#include <support/Converter.h>
#include <support/TemporaryFolder.h>
#include <support/WholeFiles.h>
#include <vorl/graphics/MeshFile.h>
#include <vorl/material/Material.h>
#include <vorl/reflection/TypeBuilder.h>
#include <vorl/resource/ResourceManager.h>
#include <vorl/vfs/DiskArchive.h>
#include <vorl/vfs/Vfs.h>

namespace
{

/// The resource manager is the process's own, and keeps what it has loaded: so the rendering library stays too.
struct Library
{
    TestLibrary library;
    Ogre::DefaultHardwareBufferManager buffers;
};

struct Data final : testing::Environment
{
    void SetUp() override
    {
        [[maybe_unused]] static const Library* volatile const s_library = new Library;
        GetTypeRegistrar().RunAll( GetTypeRegistry() );
        InitTaskScheduler();
        folder.emplace();
        WriteData( "box.mesh", MakeMeshFile( { "stone" } ) );
        WriteData( "tower.mesh", MakeMeshFile( { "stone", "stone", "stone" } ) );
        WriteData( "all.material", "material stone {\ntechnique {\npass {\n}\n}\n}\n"
                                   "material moss {\ntechnique {\npass {\n}\n}\n}\n"
                                   "material glass {\nrender_group 70\ntechnique {\npass {\n}\n}\n}\n" );
        WriteData( "look.program",
            "shared_params bloom_shared_params {\nshared_param_named cBloomParams float4\n}\n"
            "shared_params debug_pbr_shared_params {\n"
            "shared_param_named cDebugGbufferParams float4\n}\n" );
        vfs.emplace().AddAndWait(
            VfsMountRequest{ .mounts = { { "", MakeShared<DiskArchive>( *folder / "" ) } } } );
        ResourceManager::Instance()->Initialize( &*vfs );
    }

    void TearDown() override
    {
        ResourceManager::Instance()->Shutdown();
        vfs.reset();
        folder.reset();
        ShutdownTaskScheduler();
    }

    std::optional<TemporaryFolder> folder;
    std::optional<Vfs> vfs;
};

Data* const s_data = static_cast<Data*>( testing::AddGlobalTestEnvironment( new Data ) );

template<class Number>
std::string Bytes( std::initializer_list<Number> numbers )
{
    return { reinterpret_cast<const char*>( numbers.begin() ), numbers.size() * sizeof( Number ) };
}

std::string Chunk( std::uint16_t id, const std::string& content )
{
    return Bytes( { id } ) + Bytes( { std::uint32_t( content.size() + 6 ) } ) + content;
}

} // namespace

void WriteData( const std::string& path, const std::string& bytes )
{
    WriteWholeFile( *s_data->folder / path, bytes );
}

void AddMeshFile( const std::string& path, const std::string& bytes )
{
    WriteData( path, bytes );
    EXPECT_TRUE( Eventually(
        [&] {
            return bool(
                ResourceManager::Instance()->FindResource( StringHash( path ), GetTypeHash<Mesh>() ) );
        } ) );
}

std::string MakeMeshFile( const std::vector<std::string>& materials, float reach )
{
    using Short = std::uint16_t;
    const std::string no( 1, '\0' ), three = Bytes( { 3u } );
    const std::string layout = Chunk( 0x5100, Chunk( 0x5110, Bytes<Short>( { 0, 2, 1, 0, 0 } ) ) );
    const std::string points = Chunk( 0x5210, Bytes<float>( { 0, 0, 0, 1, 0, 0, 0, 1, 0 } ) );
    const std::string geometry =
        Chunk( 0x5000, three + layout + Chunk( 0x5200, Bytes<Short>( { 0, 12 } ) + points ) );
    std::string parts;
    for ( const std::string& material : materials )
        parts += Chunk( 0x4000, material + "\n" + no + three + no + Bytes<Short>( { 0, 1, 2 } ) + geometry );
    const std::string bounds =
        Chunk( 0x9000, Bytes( { -reach, -reach, -reach, reach, reach, reach, 2 * reach } ) );
    return Bytes<Short>( { 0x1000 } ) + MeshKey + "\n" + Chunk( 0x3000, no + parts + bounds );
}

const std::string& GetReedFile()
{
    static const std::string s_bytes = ConvertedSample( "reed.fbx" ).Read( "reed.mesh" );
    return s_bytes;
}

SceneTest::SceneTest( Pace pace )
    : pace( pace )
    , driver( scene, *this, pace )
{
    world.AddSystem<GraphicsSynchronizeSystem>( scene );
}

void SceneTest::Step( float seconds )
{
    // One step behind, the render side has two states: the world waits until it has taken the third.
    std::jthread logic( [this] { world.Update( cStep ); } );
    if ( pace == Pace::Newest )
        logic.join();
    else
        scene->WaitForFlushedLogicState( std::chrono::steady_clock::now() + std::chrono::minutes( 1 ) );
    driver.DrawFrame( seconds );
}

std::vector<Entity> SceneTest::GetSeen( const GraphicsCamera& view )
{
    std::vector<Entity> entities;
    for ( const VisibleRecord& record : view.visible )
        entities.push_back( record.node->entity );
    std::ranges::sort( entities );
    return entities;
}

const FrameNode& SceneTest::GetNode( Entity ent ) const
{
    for ( const FrameNode& node : frame->nodes.GetFrameNodes() )
        if ( node.entity == ent )
            return node;
    throw std::runtime_error( "the entity has no node" );
}

Texts SceneTest::GetMaterials( Entity ent ) const
{
    Texts names;
    for ( const FlatMeshRenderable::Entry& entry : GetRecord( ent ).GetEntries() )
        names.push_back( entry.material->GetName().c_str() );
    return names;
}
