#include "Readers.h"

#include <cstdlib>
#include <stdexcept>
#include <thread>

#include <OgreImage.h>

#include <contrib/ogre/texture/TextureFile.h>
#include <platform/hlsl/Shader.h>
#include <platform/video/TheoraReader.h>
#include <platform/xaudio2/Host.h>
#include <support/Converter.h>
#include <support/LocalChatServer.h>
#include <vorl/action/ActionMapResource.h>
#include <vorl/animation/AnimationGraph.h>
#include <vorl/animation/AnimationRuntimeGraph.h>
#include <vorl/blueprint/EntityBlueprint.h>
#include <vorl/blueprint/Spawning.h>
#include <vorl/data/PTreeReaderKvp.h>
#include <vorl/data/PTreeWriterKvp.h>
#include <vorl/graphics/Mesh.h>
#include <vorl/gui/GuiManager.h>
#include <vorl/gui/definition/GuiResources.h>
#include <vorl/gui/item/GuiRootGroup.h>
#include <vorl/gui/text/Dictionary.h>
#include <vorl/gui/text/Font.h>
#include <vorl/io/MemoryStream.h>
#include <vorl/material/Material.h>
#include <vorl/particle/Particle.h>
#include <vorl/physics/physx/PhysxMesh.h>
#include <vorl/resource/ResourceManager.h>
#include <vorl/resource/ResourcePlugin.h>
#include <vorl/serialization/BinarySerializer.h>
#include <vorl/serialization/TextSerializer.h>
#include <vorl/skeleton/Skeleton.h>
#include <vorl/sound/SoundResources.h>
#include <vorl/sound/detail/AudioFileOgg.h>
#include <vorl/sound/detail/AudioFileWav.h>
#include <vorl/user/win32/GameStreamingTwitchWin32.h>
#include <zar/sound/SoundFiles.h>

using namespace Vorl;

namespace
{

MemoryStream ToStream( const std::string& bytes )
{
    MemoryStream stream;
    stream.Write( bytes.data(), std::int64_t( bytes.size() ) );
    stream.Seek( 0, SeekOrigin::Start );
    return stream;
}

/// The game's files whose names have one of the endings.
auto Files( std::vector<std::string> endings )
{
    return [endings = std::move( endings )]( FrameByFrameGame&, const std::filesystem::path& data )
    {
        std::vector<Sample> samples;
        for ( const auto& entry : std::filesystem::recursive_directory_iterator( data ) )
            if ( std::ranges::count( endings, entry.path().extension().string() ) > 0 )
                samples.push_back(
                    { std::filesystem::relative( entry.path(), data ), ReadWholeFile( entry.path() ) } );
        std::ranges::sort( samples, {}, &Sample::name );
        return samples;
    };
}

void RunWorld( World& world )
{
    for ( int frame = 0; frame < 2; ++frame )
        world.Update( 0.02f );
}

/// The functions that the loading of resources calls.
struct PluginAccess : ResourcePlugin
{
    using Use = std::function<void( const SharedPtr<Resource>& )>;

    static void Read( ResourcePlugin& plugin, const Sample& file, const Use& use )
    {
        const auto list = &PluginAccess::ListResources;
        const auto create = &PluginAccess::Create;
        const auto prepare = &PluginAccess::Prepare;
        const auto unload = &PluginAccess::Unload;
        MemoryStream listed = ToStream( file.bytes );
        const auto names = ( plugin.*list )( UtfStringView( file.name ), listed );
        if ( !names )
            return;
        for ( const UtfString& name : *names )
        {
            const SharedPtr<Resource> resource = ( plugin.*create )( name );
            MemoryStream stream = ToStream( file.bytes );
            if ( ( plugin.*prepare )( *resource, stream ) )
                use( resource );
            ( plugin.*unload )( *resource );
        }
    }
};

/// Reads a file as a T, and uses what has come of it.
template<class T, class Use>
void ReadAndUse( const Sample& file, Use use )
{
    PluginAccess::Read( *ResourceManager::Instance()->GetPlugin( GetTypeHash<T>() ), file,
        [&]( const SharedPtr<Resource>& resource ) { use( std::static_pointer_cast<T>( resource ) ); } );
}

template<class T>
void ReadAs( FrameByFrameGame&, const Sample& file )
{
    ReadAndUse<T>( file, []( const auto& ) {} );
}

void Spawn( FrameByFrameGame& game, const Sample& file )
{
    World& world = game.GetWorld();
    ReadAndUse<EntityBlueprint>( file,
        [&]( const SharedPtr<EntityBlueprint>& blueprint )
        {
            const Entity ent = SpawnFromBlueprint( world, blueprint, {} );
            RunWorld( world );
            world.RemoveEntity( ent );
            RunWorld( world );
        } );
}

void Open( FrameByFrameGame&, const Sample& file )
{
    GuiScene& scene = GuiManager::Instance()->GetScene();
    ReadAndUse<GuiFile>( file,
        [&]( const SharedPtr<GuiFile>& screen )
        {
            GuiRootGroup& opened = scene.AddScreen( screen->def, "damaged", MakeShared<GuiModel>() );
            scene.Update( 0.02f );
            scene.Update( 0.5f );
            scene.Remove( opened );
            scene.Update( 0.02f );
        } );
}

void Animate( FrameByFrameGame&, const Sample& file )
{
    const SharedPtr<Skeleton> skeleton = ResourceManager::Instance()->Load<Skeleton>( "reed" );
    ReadAndUse<AnimationGraph>( file,
        [&]( const SharedPtr<AnimationGraph>& graph )
        {
            const Database parameters;
            AnimationRuntimeGraph running( graph, skeleton );
            running.parameters = &parameters;
            for ( int frame = 0; frame < 5; ++frame )
                running.Update( 0.2f );
        } );
}

/// Small ones, in every format that has its reader.
std::vector<Sample> MakePictures( FrameByFrameGame&, const std::filesystem::path& )
{
    using namespace std::string_literals;
    std::vector<Sample> pictures = {
        { "runs.tga", "\0\0\12\0\0\0\0\0\0\0\0\0\3\0\2\0\30\0\202abc\200def\1ghijkl"s },
        { "runs.psd", "8BPS\0\1\0\0\0\0\0\0\0\3\0\0\0\1\0\0\0\3\0\10\0\3"s + std::string( 12, '\0' ) +
                          "\0\1\0\2\0\2\0\2\376r\376g\376b"s },
        { "lines.hdr", "#?RADIANCE\nFORMAT=32-bit_rle_rgbe\n\n-Y 2 +X 8\n"s +
                           "\2\2\0\10\210a\210b\210c\210d\2\2\0\10\210a\210b\210c\210d"s },
        { "dot.gif", "GIF89a\2\0\2\0\200\0\0\0\0\0\377\377\377,\0\0\0\0\2\0\2\0\0\2\3\104\2\5\0;"s },
        { "blocks.dds", "DDS \174\0\0\0\0\0\0\0\4\0\0\0\4\0\0\0\0\0\0\0\0\0\0\0\1\0\0\0"s +
                            std::string( 44, '\0' ) + "\40\0\0\0\4\0\0\0DXT1"s + std::string( 48, '\1' ) },
    };
    for ( const std::string kind : { "png", "jpg", "tga", "bmp", "exr" } )
    {
        Ogre::Image image( kind == "exr" ? Ogre::PF_FLOAT32_RGB : Ogre::PF_BYTE_RGB, 9, 7 );
        for ( std::uint32_t pixel = 0; pixel < 9 * 7; ++pixel )
            image.setColourAt( Ogre::ColourValue( float( pixel % 7 ) / 7, 0, 0 ), pixel % 9, pixel / 9, 0 );
        pictures.push_back( { "picture." + kind, image.encode( kind )->getAsString() } );
    }
    return pictures;
}

void Look( FrameByFrameGame&, const Sample& picture )
{
    TryReadTextureFile(
        picture.name, Ogre::TEX_TYPE_2D, [&]( const std::string& ) { return picture.bytes; } );
}

std::vector<Sample> SaveWorld( FrameByFrameGame& game, const std::filesystem::path& )
{
    game.Play();
    RunWorld( game.GetWorld() );
    PTree tree;
    TextSerializer text( tree, SerializationArchive::Mode::Writing );
    MemoryStream written, binary;
    BinarySerializer bytes( binary, SerializationArchive::Mode::Writing );
    if ( !game.GetWorld().Save( text ) || !PTreeWriterKvp( tree, false ).Write( written ) ||
         !game.GetWorld().Save( bytes ) )
        throw std::runtime_error( "the world cannot be saved" );
    return { { "text", { written.GetData(), std::size_t( written.GetSize() ) } },
        { "binary", { binary.GetData(), std::size_t( binary.GetSize() ) } } };
}

void LoadWorld( FrameByFrameGame& game, const Sample& save )
{
    MemoryStream stream = ToStream( save.bytes );
    if ( save.name == "binary" )
    {
        BinarySerializer archive( stream, SerializationArchive::Mode::Reading );
        game.GetWorld().Load( archive );
        return RunWorld( game.GetWorld() );
    }
    PTree tree;
    if ( !PTreeReaderKvp( tree ).Read( &stream ) )
        return;
    TextSerializer archive( tree );
    game.GetWorld().Load( archive );
    RunWorld( game.GetWorld() );
}

void Listen( FrameByFrameGame&, const Sample& file )
{
    const auto stream = MakeShared<MemoryStream>( ToStream( file.bytes ) );
    SharedPtr<AudioFile> sound;
    if ( file.name.ends_with( ".ogg" ) )
        sound = MakeShared<AudioFileOgg>( stream );
    else
        sound = MakeShared<AudioFileWav>( stream );
    char buffer[4096];
    for ( int i = 0; i < 1000 && sound->Read( buffer, sizeof( buffer ) ) > 0; ++i )
        continue;
    sound->Seek( sound->GetSize() / 2, SeekOrigin::Start );
    sound->Read( buffer, sizeof( buffer ) );
}

void Watch( FrameByFrameGame&, const Sample& file )
{
    struct Source final : Theora::VideoDataSource
    {
        int read( void* buffer, int count ) override { return int( stream.Read( buffer, count ) ); }

        std::string getName() const override { return "film"; }

        void seek( std::uint64_t position ) override
        {
            stream.Seek( std::int64_t( position ), SeekOrigin::Start );
        }

        std::uint64_t getSize() override { return std::uint64_t( stream.GetSize() ); }

        std::uint64_t getPosition() override { return std::uint64_t( stream.Tell() ); }

        MemoryStream stream;
    };

    auto source = std::make_unique<Source>();
    source->stream = ToStream( file.bytes );
    Theora::TheoraReader reader( std::move( source ) );
    const int stride = int( reader.GetInfo().pic_width );
    std::vector<std::uint8_t> texels( std::size_t( stride ) * 4 * reader.GetInfo().pic_height );
    for ( int picture = 0; picture < 100 && reader.ReadPicture( texels.data(), stride ); ++picture )
        continue;
}

/// Damaged scenes may crash the parser underneath, but never the converter.
void Convert( FrameByFrameGame&, const Sample& scene )
{
    const TemporaryFolder folder;
    WriteWholeFile( folder / "scene.fbx", scene.bytes );
    if ( const ConverterOutcome outcome = RunConverter( folder / "scene.fbx" );
         outcome.status != EXIT_SUCCESS && outcome.status != EXIT_FAILURE )
    {
        std::fputs( outcome.output.c_str(), stderr );
        std::abort();
    }
}

void Chat( FrameByFrameGame&, const Sample& talk )
{
    static LocalChatServer server;
    static GameStreamingTwitchWin32 streaming( { "127.0.0.1", server.GetPort() } );
    static const bool isListening = ( server.Listen(), true );
    static_cast<void>( isListening );
    streaming.StartSession( { "channel", "token" } );
    server.Accept();
    server.Send( talk.bytes.substr( 0, 1 << 14 ) );
    server.HangUp();
    while ( streaming.GetState() != StreamingState::Stopped )
    {
        streaming.Update( 0.001f );
        std::this_thread::yield();
    }
    streaming.EndSession();
}

void Compile( FrameByFrameGame&, const Sample& source )
{
    constexpr std::pair<const char*, const char*> cPrograms[] = {
        { "Place", "vs_5_0" }, { "Paint", "ps_5_0" }, { "main", "ps_5_0" } };
    for ( const auto& [entryPoint, target] : cPrograms )
        Hlsl::Compile( { .text = source.bytes,
            .name = source.name,
            .entryPoint = entryPoint,
            .target = target,
            .include = []( const std::string& name )
            { return ReadWholeFile( SAMPLES "game/data/" + name ); } } );
}

/// A font and what text is drawn with.
void Write( FrameByFrameGame&, const Sample& file )
{
    Font font( "damaged" );
    if ( !font.Open( file.bytes ) )
        return;
    for ( const char32_t character : U"gÅ@" )
        for ( const bool asDistanceField : { false, true } )
            font.Render( font.GetGlyph( character ).index, 24, asDistanceField );
}

std::filesystem::path g_data;

/// All that the game shows anew when it changes.
std::vector<Sample> ListData( FrameByFrameGame& game, const std::filesystem::path& data )
{
    g_data = data;
    return Files( { ".blueprint", ".particle", ".mesh", ".skeleton", ".rig", ".nxs", ".material", ".program",
        ".hlsl", ".png", ".gui", ".textstyle", ".csv", ".sound", ".action_map", ".animation_graph" } )(
        game, data );
}

/// Exchanges a file of the running game, and begins that anew.
void PlayWith( FrameByFrameGame& game, const Sample& file )
{
    const std::string whole = ReadWholeFile( g_data / file.name );
    const auto play = [&]( int frames )
    {
        for ( ; frames > 0; --frames )
        {
            game.ShowFrame();
            XAudio2::GetHost().Render( 500 );
            std::this_thread::sleep_for( std::chrono::milliseconds( 1 ) );
        }
    };
    WriteWholeFile( g_data / file.name, file.bytes );
    play( 10 );
    game.Play();
    play( 20 );
    WriteWholeFile( g_data / file.name, whole );
}

const Reader cReaders[] = {
    { "worlds", &SaveWorld, &LoadWorld },
    { "blueprints", Files( { ".blueprint" } ), &Spawn },
    { "screens", Files( { ".gui" } ), &Open },
    { "styles", Files( { ".textstyle" } ), &ReadAs<GuiTextStyleFile> },
    { "fonts",
        []( FrameByFrameGame&, const std::filesystem::path& )
        {
            constexpr const char* cFont = "/usr/share/fonts/truetype/dejavu/DejaVuSansMono.ttf";
            return std::vector<Sample>{ { "letters.ttf", ReadWholeFile( cFont ) } };
        },
        &Write },
    { "translations", Files( { ".csv" } ),
        []( FrameByFrameGame&, const Sample& file )
        { Dictionary::Instance()->SetFile( file.name.c_str(), file.bytes ); } },
    { "particles", Files( { ".particle" } ), &ReadAs<Particle> },
    { "graphs", Files( { ".animation_graph" } ), &Animate },
    { "actions", Files( { ".action_map" } ), &ReadAs<ActionMapResource> },
    { "skeletons", Files( { ".skeleton" } ), &ReadAs<Skeleton> },
    { "meshes", Files( { ".mesh" } ), &ReadAs<Mesh> },
    { "collisions", Files( { ".nxs" } ), &ReadAs<PhysxMesh> },
    { "materials", Files( { ".material", ".program" } ), &ReadAs<Material> },
    { "shaders", Files( { ".hlsl" } ), &Compile },
    { "pictures", &MakePictures, &Look },
    { "videos", Files( { ".ogv" } ), &Watch },
    { "sound_files", Files( { ".sound" } ), &ReadAs<SoundDefResource> },
    { "sounds",
        []( FrameByFrameGame& game, const std::filesystem::path& data )
        {
            std::vector<Sample> sounds = Files( { ".wav" } )( game, data );
            sounds.push_back( { "tone.ogg", SoundFiles::MakeOgg( SoundFiles::Tone( 440, 5000 ) ) } );
            return sounds;
        },
        &Listen },
    { "chat",
        []( FrameByFrameGame&, const std::filesystem::path& )
        {
            return std::vector<Sample>{
                { "talk", ":tmi.twitch.tv 001 channel :Welcome, "
                          "GLHF!\r\n:channel!channel@channel.tmi.twitch.tv JOIN #channel\r\n"
                          ":tmi.twitch.tv 366 channel #channel :End of /NAMES list\r\nPING :tmi.twitch.tv\r\n"
                          ":ann!ann@ann.tmi.twitch.tv PRIVMSG #channel :!A\r\n:tmi.twitch.tv NOTICE * "
                          ":Improperly formatted "
                          "auth\r\n" } };
        },
        &Chat },
    { "fbx", Files( { ".fbx" } ), &Convert },
    { "game", &ListData, &PlayWith },
};

} // namespace

std::span<const Reader> GetReaders()
{
    return cReaders;
}
