#include <engine/material/MaterialFixture.h>

#include <OgreHardwarePixelBuffer.h>

#include <platform/video/TestVideo.h>
#include <vorl/material/Texture.h>
#include <vorl/video/VideoTextureManager.h>

using namespace Vorl;
using Ogre::VideoTextureManager;

namespace
{

std::string MakeMaterial( const std::string& name, const std::string& source )
{
    return "material " + name + " { technique { pass { texture_unit {\ntexture_source ogg_video {\n" +
           source + "\n}\n} } } }\n";
}

struct VideoTextures : MaterialFixture
{
    VideoTextures()
    {
        const std::string film = TestVideo().Encode();
        Write( "film.ogv", film );
        Write( "cut.ogv", film.substr( 0, film.size() - 40 ) );
        Write( "a.material", MakeMaterial( "a", "filename film.ogv" ) );
        Write( "others.material",
            MakeMaterial( "b", "filename film.ogv" ) + MakeMaterial( "nameless", "play_mode loop" ) +
                MakeMaterial( "cut", "filename cut.ogv" ) + MakeMaterial( "lost", "filename lost.ogv" ) );
        Write( "slip.material",
            "material slip {\nglitter 1\ntechnique { pass { texture_unit {\ntexture_source "
            "ogg_video {\nfilename film.ogv\n}\n} } }\n}\n" );
        Start();
        Load( "a" ); // before there is anybody to hear of its video
        videos.emplace( 1, &vfs );
    }

    VideoTextureManager::ClipPtr Play( const char* material, bool preload = false )
    {
        Load( material );
        const auto clip = videos->createClip( material, preload );
        clip->play();
        return clip;
    }

    void RunFrame( float seconds )
    {
        videos->waitUntilIdle();
        Ogre::FrameEvent event{ seconds, seconds };
        library.root->_fireFrameStarted( event );
    }

    Ogre::TexturePtr GetTexture( const char* material )
    {
        return Load( material )->GetPasses()[0]->units[0].GetTexture();
    }

    /// The number of the frame that it shows; -1 for black.
    int GetFrame( const char* material )
    {
        std::uint8_t texel[4];
        GetTexture( material )
            ->getBuffer()
            ->blitToMemory( Ogre::Box( 0, 0, 1, 1 ), Ogre::PixelBox( 1, 1, 1, Ogre::PF_X8R8G8B8, texel ) );
        return texel[0] == 0 && texel[1] == 128 && texel[2] == 128 ? -1 : ( texel[0] - 15 ) / 10;
    }

    std::optional<VideoTextureManager> videos;
};

} // namespace

TEST_F( VideoTextures, OfOneFileShowEachItsOwnPlace )
{
    const auto a = Play( "a" );
    RunFrame( 0 );
    RunFrame( 0.25f );
    const auto b = Play( "b", true );
    RunFrame( 0 );
    RunFrame( 2 ); // counts as 0.3
    EXPECT_EQ( GetFrame( "a" ), 5 );
    EXPECT_EQ( GetFrame( "b" ), 3 );

    const std::weak_ptr<Ogre::Texture> texture = GetTexture( "b" );
    videos->destroyClip( b );
    videos->destroyClip( a );
    a->play();
    RunFrame( 0.1f );
    EXPECT_EQ( GetFrame( "a" ), 6 );
    EXPECT_EQ( GetTexture( "b" )->getName(), VideoTextureManager::cPlaceholderName );
    EXPECT_EQ( GetFrame( "b" ), -1 );
    for ( int frame = 0; frame < 3; ++frame )
    {
        EXPECT_FALSE( texture.expired() );
        RunFrame( 0 );
    }
    EXPECT_TRUE( texture.expired() );
}

TEST_F( VideoTextures, GoOnInAMaterialThatIsMadeAnewAndWhileAClipIsLeft )
{
    const auto first = Play( "a" );
    const auto second = videos->createClip( "a", false );
    RunFrame( 0 );
    videos->destroyClip( second );
    const SharedPtr<Material> former = Load( "a" );
    Write( "a.material", MakeMaterial( "a", "filename film.ogv\nplay_mode loop" ) );
    ASSERT_TRUE( Eventually( [&] { return Load( "a" ) != former; } ) );
    RunFrame( 0.25f );
    EXPECT_EQ( GetFrame( "a" ), 2 );
}

TEST_F( VideoTextures, AreForgottenByAMaterialThatShowsAPictureNow )
{
    const auto clip = Play( "a" );
    RunFrame( 0 );
    const SharedPtr<Material> film = Load( "a" );
    Write( "a.material", "material a { technique { pass { texture_unit {\ntexture " +
                             std::string( Texture::cErrorName ) + "\n} } } }\n" );
    ASSERT_TRUE( Eventually( [&] { return Load( "a" ) != film; } ) );
    EXPECT_FALSE( videos->findVideoSize( "a" ) );
    videos->destroyClip( clip );
    RunFrame( 0 );
    EXPECT_EQ( GetTexture( "a" )->getName(), Texture::cErrorName );
}

TEST_F( VideoTextures, AreShownAfterAnEditThatWasRefused )
{
    Load( "slip" );
    EXPECT_EQ( reports.TakeAssertions().size(), 1u );
    Write( "slip.material",
        "material slip {\nglitter 1\ntechnique { pass {\nvertex_program_ref lost {\n}\n} } }\n" );
    Texts told;
    ASSERT_TRUE( Eventually(
        [&]
        {
            std::ranges::move( reports.TakeAssertions(), std::back_inserter( told ) );
            return !told.empty() && told.back().find( "can NOT load" ) != std::string::npos;
        } ) );
    Play( "slip" );
    RunFrame( 0 );
    RunFrame( 0.25f );
    ASSERT_TRUE( GetTexture( "slip" ) );
    EXPECT_EQ( GetFrame( "slip" ), 2 );
}

TEST_F( VideoTextures, ThatRepeatBeginWhenTheirFileComes )
{
    Load( "lost" );
    const auto lost = videos->createClip( "lost", true );
    lost->setAutoRestart( true );
    lost->play();
    RunFrame( 0.3f );
    EXPECT_THAT(
        reports.TakeAssertions(), testing::ElementsAre( testing::HasSubstr( "there is no such file" ) ) );
    EXPECT_EQ( GetFrame( "lost" ), -1 );
    Write( "lost.ogv", TestVideo().Encode() );
    EXPECT_TRUE( Eventually(
        [&]
        {
            RunFrame( 0.1f );
            return GetFrame( "lost" ) > 0;
        } ) );
}

TEST_F( VideoTextures, ThatCannotBePlayedGiveOneLineAndThePlaceholder )
{
    const auto good = Play( "b" );
    Load( "nameless" );
    const auto cut = Play( "cut" );
    const auto lost = Play( "lost" );
    for ( int frame = 0; frame < 8; ++frame )
        RunFrame( 0.3f );
    EXPECT_EQ( reports.TakeAssertions(),
        ( Texts{ "ERROR: The texture_source of the material 'nameless' has no filename",
            "ERROR: The video 'lost.ogv' of the material 'lost' cannot be played: there is no such file",
            "ERROR: The video 'cut.ogv' of the material 'cut' cannot be played: it is cut off" } ) );
    EXPECT_TRUE( cut->isDone() && lost->isDone() && good->isDone() );
    EXPECT_EQ( GetFrame( "cut" ), -1 );
    EXPECT_EQ( GetFrame( "lost" ), -1 );
    EXPECT_EQ( GetFrame( "b" ), 11 );
}
