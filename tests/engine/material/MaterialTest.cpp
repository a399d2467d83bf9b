#include <engine/material/MaterialFixture.h>

#include <OgreHardwarePixelBuffer.h>

#include <contrib/ogre/material/AutoParamDataSource.h>
#include <vorl/application/ZizirApplication.h>
#include <vorl/material/GpuProgramPlugin.h>
#include <vorl/material/Texture.h>
#include <vorl/resource/ResourceManagerListener.h>

using namespace Vorl;
using testing::ElementsAre;
using testing::HasSubstr;

namespace
{

using Floats = std::vector<float>;

/// A square DDS file of one grey.
std::string MakePicture( std::uint32_t edge, char grey = 0x40 )
{
    const std::uint32_t header[32] = { 0x20534444, 124, 0x100F, edge, edge, edge * 4, 0, 0, 0, 0, 0, 0, 0, 0,
        0, 0, 0, 0, 0, 32, 0x41, 0, 32, 0xFF0000, 0xFF00, 0xFF, 0xFF000000, 0x1000 };
    return std::string( reinterpret_cast<const char*>( header ), sizeof( header ) ) +
           std::string( edge * edge * 4, grey );
}

std::string MakeMaterial( const std::string& name, const std::string& pass )
{
    return "material " + name + " {\ntechnique {\npass {\n" + pass + "\n}\n}\n}\n";
}

const std::string cStonePass =
    "vertex_program_ref lit {\nshared_params_ref sky\n}\ntexture_unit {\ntexture stone.dds\n}";

struct Materials
    : MaterialFixture
    , ResourceManagerListener
{
    Materials()
    {
        Write( "stone.dds", MakePicture( 4 ) );
        Write( "lit.test", "float sun 1 1 1 float tint 1 1 1" );
        Write( "lit.program",
            "vertex_program lit test {\nsource lit.test\ndefault_params {\nparam_named tint float 5\n}\n}" );
        Write( "sky.program", "shared_params sky {\nshared_param_named sun float 2\n}" );
        Write( "stone.material", MakeMaterial( "stone", cStonePass ) );
    }

    void OnResourceLoaded( const SharedPtr<Resource>& ) override { ++loaded; }

    void OnResourceReplaced( const SharedPtr<Resource>&, const SharedPtr<Resource>& ) override { ++replaced; }

    const PassRecord& GetPass( const char* name = "stone" )
    {
        held = Load( name );
        return *held->GetPasses()[0];
    }

    /// "sun" and "tint".
    Floats GetValues()
    {
        const Floats buffer =
            FillFloats( GetPass().GetSlot( PassSlot::Vertex ).parameters, AutoParamDataSource(), 5 );
        return { buffer[0], buffer[4] };
    }

    SharedPtr<SharedParameters> GetSky()
    {
        return static_cast<GpuProgramPlugin*>( manager.GetPlugin( GetTypeHash<GpuProgram>() ) )
            ->FindSharedParameters( "sky" );
    }

    Texts WaitForReports()
    {
        Texts texts;
        Eventually( [&] { return !( texts = reports.TakeAssertions() ).empty(); } );
        return texts;
    }

    SharedPtr<Material> held;
    std::atomic<int> loaded = 0;
    std::atomic<int> replaced = 0;
};

} // namespace

TEST_F( Materials, AreMadeOnceForAllThreadsFromWhatOtherFilesHold )
{
    constexpr int cCount = 40;
    std::string script;
    for ( int i = 0; i < cCount; ++i )
        script += MakeMaterial( std::to_string( i ), cStonePass );
    Write( "many.material", script );
    Start();
    manager.AddListener( this, GetTypeHash<Material>() );
    EXPECT_EQ( GetSky()->GetNamedConstant( "sun" ), Vector<float>{ 2 } ); // before anything is loaded

    std::vector<SharedPtr<Material>> got[4];
    {
        std::vector<std::jthread> threads;
        for ( auto& list : got )
            threads.emplace_back(
                [&]
                {
                    for ( int i = 0; i < cCount; ++i )
                        list.push_back( Load( std::to_string( i ).c_str() ) );
                } );
    }
    EXPECT_THAT( got, testing::Each( got[0] ) );
    EXPECT_TRUE( Eventually( [&] { return loaded == cCount; } ) );
    EXPECT_EQ( GetValues(), ( Floats{ 2, 5 } ) );

    const Ogre::TexturePtr texture = GetPass( "7" ).units[0].GetTexture();
    EXPECT_EQ( texture, manager.Load<Texture>( "stone.dds" )->GetOgreTexture() );
    std::uint32_t texel = 0;
    texture->getBuffer()->blitToMemory(
        Ogre::Box( 3, 3, 4, 4 ), Ogre::PixelBox( 1, 1, 1, Ogre::PF_A8R8G8B8, &texel ) );
    EXPECT_EQ( texel, 0x40404040u );
}

TEST_F( Materials, FollowEditsToAllThatTheyAreMadeOf )
{
    Write( "base.material", "abstract " + MakeMaterial( "base", "glow 2" ) );
    Write( "derived.material", "import * from \"base.material\"\nmaterial derived : base {\n}" );
    Start();
    manager.AddListener( this, GetTypeHash<Material>() );
    const SharedPtr<Material> first = Load( "stone" );

    Write( "stone.dds", MakePicture( 8 ) );
    EXPECT_TRUE( Eventually( [&] { return replaced > 0; } ) );
    EXPECT_EQ( GetPass().units[0].GetTexture()->getWidth(), 8u );
    EXPECT_EQ( first->GetPasses()[0]->units[0].GetTexture()->getWidth(), 4u );

    Write( "lit.test", "float tint 1 1 1 float sun 1 1 1" );
    EXPECT_TRUE( Eventually( [&] { return GetValues() == Floats{ 5, 2 }; } ) );

    GetSky()->SetNamedConstant( "sun", Floats{ 9 } );
    Write( "sky.program",
        "shared_params sky {\nshared_param_named sun float2 3 3\nshared_param_named tint float 4\n}" );
    EXPECT_TRUE( Eventually( [&] { return GetValues() == Floats{ 4, 9 }; } ) );

    Write( "stone.material", MakeMaterial( "stone", "glow 6" ) );
    EXPECT_TRUE( Eventually( [&] { return GetPass().surface.glow == 6; } ) );

    EXPECT_EQ( GetPass( "derived" ).surface.glow, 2 );
    Write( "base.material", "abstract " + MakeMaterial( "base", "glow 3" ) );
    EXPECT_TRUE( Eventually( [&] { return GetPass( "derived" ).surface.glow == 3; } ) );
}

TEST_F( Materials, StayInUseWhenAnEditIsBroken )
{
    Start();
    const SharedPtr<Material> stone = Load( "stone" );
    Write( "stone.material", "material stone\n{\ntechnique {\n}" );
    EXPECT_THAT( WaitForReports(),
        ElementsAre( HasSubstr( "stone.material(2): syntax error: \"{\" is never closed" ) ) );
    Write( "lit.test", "broken" );
    EXPECT_THAT( WaitForReports(), ElementsAre( HasSubstr( "'lit'" ) ) );
    EXPECT_EQ( Load( "stone" ), stone );
    Write( "lit.test", "float tint 1 1 1 float sun 1 1 1" );
    EXPECT_TRUE( Eventually( [&] { return GetValues() == Floats{ 5, 2 }; } ) );
}

TEST_F( Materials, MayOutliveTheManagerAfterAnEditThatCannotBeDrawn )
{
    Write( "lit.test", "broken" );
    Start();
    held = Load( "stone" );
    Write( "stone.material", MakeMaterial( "stone", cStonePass + "\n" ) );
    EXPECT_THAT( WaitForReports(), ElementsAre( HasSubstr( "stone" ) ) );
    manager.Shutdown();
    EXPECT_EQ( held->GetPasses().size(), 1 );
}

TEST_F( Materials, KeepTheirLookOfTheLatestPartsWhileTheirScriptHasASlip )
{
    Start();
    EXPECT_EQ( GetValues(), ( Floats{ 2, 5 } ) );
    std::uint32_t edge = 4;
    for ( const auto& [file, text, report] : {
              std::tuple( "stone.material", MakeMaterial( "stone", "glow much" ),
                  "stone.material(4): invalid parameters: glow requires 1 value argument" ),
              { "stone.material", MakeMaterial( "stone", "vertex_program_ref lost {\n}" ),
                  "stone.material(4): reference to a non existing object: vertex_program_ref lost" },
              { "stone.material", MakeMaterial( "stone", "texture_unit {\ntexture lost.dds\n}" ),
                  "stone.material(1): reference to a non existing object: the texture \"lost.dds\" of "
                  "\"stone\"" },
              { "lit.program",
                  "vertex_program lit test {\nsource lit.test\ndefault_params {\nparam_named tint flaot "
                  "6\n}\n}",
                  "lit.program(4): invalid parameters: incorrect type specified; only variants of int and "
                  "float "
                  "allowed" },
              { "stone.material", "material stone : lost {\n}",
                  "stone.material(1): base object not found: lost" },
              { "lit.program", "vertex_program lit glsl {\nsource lit.test\n}",
                  "lit.program(1): object unsupported by render system: \"lit\" could not run any more, and "
                  "stays "
                  "as it was" },
              { "lit.program", "vertex_program lit hlsl {\nsource lit.test\ntarget vs_5.0\n}",
                  "lit.program(3): invalid parameters: there is no target \"vs_5.0\" for a vertex_program" },
              { "lit.program", "vertex_program lit test {\nsource lost.test\n}",
                  "lit.program(1): invalid parameters: there is no source 'lost.test'" },
              { "sky.program", "shared_params sky {\nshared_param_named sun float2 3\n}",
                  "sky.program(2): invalid parameters: Wrong number of values supplied for parameter type" },
          } )
    {
        const std::string whole = ReadWholeFile( folder / file );
        Write( file, text );
        EXPECT_THAT( WaitForReports(), ElementsAre( report ) );
        Write( "stone.dds", MakePicture( edge *= 2 ) );
        EXPECT_TRUE( Eventually( [&] { return GetPass().units.front().GetTexture()->getWidth() == edge; } ) );
        EXPECT_EQ( GetValues(), ( Floats{ 2, 5 } ) ) << report;
        Write( file, whole );
        EXPECT_TRUE( Eventually( [&, broken = held] { return Load( "stone" ) != broken; } ) );
        reports.TakeAssertions();
    }
    Write( "stone.material", MakeMaterial( "stone", "glow 3" ) );
    EXPECT_TRUE( Eventually( [&] { return GetPass().surface.glow == 3; } ) );
}

TEST_F( Materials, ShowTheErrorTextureUntilAMissingOneComes )
{
    Write(
        "a.material", MakeMaterial( "a", "texture_unit {\ntexture late.dds gamma\n}" ) + "rubbish b {\n}" );
    Start();
    const Ogre::TexturePtr shown = GetPass( "a" ).units[0].GetTexture();
    EXPECT_EQ( shown, manager.Load<Texture>( Texture::cErrorName )->GetOgreTexture() );
    EXPECT_EQ( reports.TakeAssertions(),
        ( Texts{ "a.material(10): unknown error: token \"rubbish\" is not recognized",
            "a.material(1): reference to a non existing object: the texture \"late.dds\" of \"a\"" } ) );

    Write( "late.dds", MakePicture( 2 ) );
    EXPECT_TRUE( Eventually( [&] { return GetPass( "a" ).units[0].GetTexture()->getWidth() == 2; } ) );
    EXPECT_TRUE( GetPass( "a" ).units[0].GetTexture()->isHardwareGammaEnabled() );
    EXPECT_FALSE( manager.Load<Texture>( "late.dds" )->GetOgreTexture()->isHardwareGammaEnabled() );
}

TEST_F( Materials, NameTheMissingFaceOfACube )
{
    Write( "a.material", MakeMaterial( "a", "texture_unit {\ncubic_texture stone.dds stone.dds late.dds "
                                            "stone.dds stone.dds stone.dds separateUV\n}" ) );
    Start();
    const Ogre::TexturePtr error = GetPass( "a" ).units[0].GetTexture();
    EXPECT_EQ( error->getName(), Texture::cErrorCubeName );
    EXPECT_THAT( reports.TakeAssertions(), ElementsAre( HasSubstr( "the texture \"late.dds\" of \"a\"" ) ) );
    Write( "late.dds", MakePicture( 4 ) );
    EXPECT_TRUE( Eventually( [&] { return GetPass( "a" ).units[0].GetTexture() != error; } ) );
}

TEST_F( Materials, ShowGreysAsGreyWhateverFormatIsAskedFor )
{
    Write( "a.material",
        MakeMaterial( "a",
            "texture_unit {\ntexture stone.dds PF_L8\n}\ntexture_unit {\ntexture stone.dds PF_L16\n}" ) );
    Start();
    for ( const UnitRecord& unit : GetPass( "a" ).units )
    {
        std::uint32_t texel = 0;
        unit.GetTexture()->getBuffer()->blitToMemory(
            Ogre::Box( 0, 0, 1, 1 ), Ogre::PixelBox( 1, 1, 1, Ogre::PF_A8R8G8B8, &texel ) );
        EXPECT_EQ( texel, 0xFF404040 );
    }
}

TEST_F( Materials, ReportDelegatesThatLeadInACircleOnce )
{
    Write( "a.material", "vertex_program u unified {\ndelegate v\ndelegate lit\n}\nvertex_program v unified "
                         "{\ndelegate u\n}\n" +
                             MakeMaterial( "a", "vertex_program_ref u {\n}" ) );
    Start();
    EXPECT_TRUE( GetPass( "a" ).GetSlot( PassSlot::Vertex ).shader );
    manager.Shutdown();
    EXPECT_THAT( reports.TakeAssertions(), ElementsAre( HasSubstr( "\"v\" leads back to \"u\"" ) ) );
}

TEST_F( Materials, HaveAnimationsCubesAndTheFirstTechniqueThatCanBeDrawn )
{
    Write( "fire_0.dds", MakePicture( 1 ) );
    Write( "fire_1.dds", MakePicture( 2 ) );
    Write( "a.material", R"(
        vertex_program alien glsl { source nowhere }
        vertex_program either unified {
            delegate alien
            delegate lit
        }
        material a {
            technique { pass { vertex_program_ref alien { param_named unread float 1 } } }
            technique { pass {
                vertex_program_ref either { }
                texture_unit { anim_texture fire.dds 2 1 }
                texture_unit { cubic_texture stone.dds stone.dds stone.dds stone.dds stone.dds stone.dds separateUV }
            } }
        })" );
    Start();
    const PassRecord& pass = GetPass( "a" );
    ASSERT_TRUE( pass.GetSlot( PassSlot::Vertex ).shader );
    EXPECT_EQ( pass.GetSlot( PassSlot::Vertex ).program->getName(), "lit" );
    EXPECT_EQ( pass.units[0].GetTexture( 0.4f )->getWidth(), 1u );
    EXPECT_EQ( pass.units[0].GetTexture( 1.6f )->getWidth(), 2u );
    EXPECT_EQ( pass.units[1].GetTexture()->getNumFaces(), 6u );
}

TEST( MaterialsOfAnApplication, HaveTheErrorResourcesWithoutAnyFileAndMayOutliveIt )
{
    static SharedPtr<Material> s_kept;

    struct Program final : ZizirApplication
    {
        using ZizirApplication::ZizirApplication;

        bool UsesImages() const override { return false; }

        void Work() override
        {
            StartModule( ApplicationPlace::Resources );
            s_kept = ResourceManager::Instance()->Load<Material>( Material::cErrorName );
            EXPECT_EQ( s_kept->GetPasses()[0]->units[0].GetTexture()->getName(), Texture::cErrorName );
            EXPECT_EQ( ResourceManager::Instance()
                           ->Load<Texture>( Texture::cErrorCubeName )
                           ->GetOgreTexture()
                           ->getNumFaces(),
                6u );
            EXPECT_FALSE( FindSharedParameters( "nothing" ) );
            RequestExit();
        }
    };

    const ReportRecorder reports;
    const TemporaryFolder home;
    setenv( "HOME", ( home / "" ).c_str(), true );
    for ( int run = 0; run < 2; ++run )
    {
        EXPECT_EQ( RunApplication( MakeUnique<Program>( ApplicationDesc{ "MaterialTest" } ), {} ), 0 );
        s_kept = nullptr;
    }
}
