#include <contrib/ogre/material/TestLibrary.h>
#include <zar/sound/SoundTest.h>

#include <platform/video/TestVideo.h>
#include <vorl/gui/GuiMedia.h>
#include <vorl/gui/definition/GuiMovieDef.h>
#include <vorl/label/EngineMedia.h>
#include <vorl/ogre/ImageCodecs.h>
#include <vorl/reflection/TypeBuilder.h>
#include <vorl/resource/ResourceManager.h>
#include <vorl/video/VideoTextureManager.h>

using namespace Vorl;

namespace
{

/// A black TGA file.
std::string MakePicture( char width, char height )
{
    const std::string header{ 0, 0, 2, 0, 0, 0, 0, 0, 0, 0, 0, 0, width, 0, height, 0, 24, 0 };
    return header + std::string( std::size_t( width * height * 3 ), 0 );
}

std::string MakeMaterial( const std::string& name, const std::string& unit )
{
    return "material " + name + " { technique { pass { texture_unit {\n" + unit + "\n} } } }\n";
}

struct EngineMedia : SoundTest
{
    void Begin()
    {
        GetTypeRegistrar().RunAll( GetTypeRegistry() );
        Open();
        ResourceManager::Instance()->Initialize( &vfs );
        videos.emplace( 1, &vfs );
        UseEngineMedia( media );
    }

    ~EngineMedia() override { ResourceManager::Instance()->Shutdown(); }

    void PlayOneSecond()
    {
        for ( int frame = 0; frame < 4; ++frame )
        {
            videos->waitUntilIdle();
            videos->frameStarted( { 0.25f, 0.25f } );
        }
    }

    TestLibrary ogre;
    std::optional<Ogre::VideoTextureManager> videos;
    GuiMedia media;
};

} // namespace

TEST_F( EngineMedia, PicturesAreThoseOfMaterialsOrElseFiles )
{
    ImageCodecs::Load();
    Write( "coin.tga", MakePicture( 8, 4 ) );
    Write( "coin_edge.tga", MakePicture( 8, 4 ) );
    Write( "spin.material", MakeMaterial( "spin", "anim_texture coin.tga coin_edge.tga 1" ) );
    Begin();
    EXPECT_EQ( media.FindPicture( "spin" ).value().size, Math::Vector2( 8, 4 ) );
    EXPECT_EQ( media.FindPicture( "spin" ).value().frameCount, 2 );
    EXPECT_EQ( media.FindPicture( "coin" ).value().size, Math::Vector2( 8, 4 ) );
    EXPECT_FALSE( media.FindPicture( "nothing" ) );
    EXPECT_THAT( reports.TakeAssertions(), testing::IsEmpty() );
}

TEST_F( EngineMedia, FilmsHaveTheirSizeAtOnceAndPlayAsTheirDefinitionSays )
{
    Write( "intro.ogv", TestVideo{ .width = 48 }.Encode() );
    Write( "intro.material", MakeMaterial( "intro", "texture_source ogg_video {\nfilename intro.ogv\n}" ) );
    Begin();
    EXPECT_EQ( media.FindPicture( "intro" ).value().size, Math::Vector2( 48, 32 ) );

    GuiMovieDef def;
    def.material = "intro";
    auto once = media.openClip( def );
    def.start_paused = true;
    auto paused = media.openClip( def );
    PlayOneSecond();
    PlayOneSecond();
    EXPECT_TRUE( once->IsDone() );
    EXPECT_FALSE( paused->IsDone() );
    paused->Play();
    PlayOneSecond();
    PlayOneSecond();
    EXPECT_TRUE( paused->IsDone() );

    once.reset();
    paused.reset();
    def.repeat = true;
    const auto outlivesThePlayer = media.openClip( def );
    EXPECT_TRUE( outlivesThePlayer->Repeats() );
    PlayOneSecond();
    std::vector<Ogre::VideoTextureManager::ClipPtr> clips;
    videos->getActiveClips( clips );
    EXPECT_EQ( clips.size(), 1u );
    videos.reset();
    EXPECT_EQ( media.openClip( def ), nullptr );
    EXPECT_THAT( reports.TakeAssertions(), testing::ElementsAre( testing::HasSubstr( "no video player" ) ) );
}

TEST_F( EngineMedia, SoundsAreThoseOfWorlds )
{
    Write( "tick.wav", MakeWav( { 1000, 2000 } ) );
    Write( "tick.sound", "SoundDefResource\n{\nsample_files\n{\n\"tick.wav\"\n}\nstreamed 0\n}\n" );
    Begin();
    media.playSound( "tick" );
    EXPECT_THAT( Run( 3 ).GetSounding(), testing::ElementsAre( 1000, 2000 ) );
}
