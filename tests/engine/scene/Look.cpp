#include <engine/scene/SceneTest.h>

#include <OgreTexture.h>

#include <contrib/ogre/material/SharedParameters.h>
#include <vorl/material/GpuProgramPlugin.h>
#include <vorl/material/Texture.h>
#include <vorl/scene/DebugRenderableInjector.h>
#include <vorl/scene/SceneParamsComponent.h>
#include <vorl/scene/UserRenderableFlagIds.h>

using namespace std::chrono_literals;
using testing::ElementsAre;
using testing::HasSubstr;

struct Look : SceneTest
{
    SceneParamsComponent& params = *world.AddComponent<SceneParamsComponent>( world.CreateEntity() );
};

TEST_F( Look, ReachesTheSharedConstantsWhenItHasChanged )
{
    const auto bloom = []
    { return FindSharedParameters( "bloom_shared_params" )->GetNamedConstant( "cBloomParams" ); };
    params.desc.skybox.diffuse = "lost.dds";
    Step();
    EXPECT_THAT( bloom(), ElementsAre( 0, 0.5f, 1, 0.25f ) );
    EXPECT_EQ( frame->textures.at( "skybox_diffuse" )->GetName(), Texture::cErrorCubeName );
    params.desc.debug.debug_mode = 2;
    Step();
    EXPECT_THAT( bloom(), ElementsAre( 0, 0.5f, 1, 0.25f ) );
    params.isDirty = true;
    Step();
    EXPECT_THAT( reports.TakeAssertions(), ElementsAre( HasSubstr( "lost.dds" ) ) );
    EXPECT_THAT( bloom(), ElementsAre( 0, 0, 0, 0 ) );
    EXPECT_THAT( FindSharedParameters( "debug_pbr_shared_params" )->GetNamedConstant( "cDebugGbufferParams" ),
        ElementsAre( 0, 1, 0, 0 ) );
}

TEST_F( Look, PicturesOfTheSkyThatComeLateOrAreEditedAreShown )
{
    const auto writePicture = []( std::uint32_t edge )
    {
        const std::uint32_t header[32] = { 0x20534444, 124, 0x100F, edge, edge, edge * 4, 0, 0, 0, 0, 0, 0, 0,
            0, 0, 0, 0, 0, 0, 32, 0x41, 0, 32, 0xFF0000, 0xFF00, 0xFF, 0xFF000000, 0x1000 };
        WriteData( "dawn.dds", std::string( reinterpret_cast<const char*>( header ), sizeof( header ) ) +
                                   std::string( edge * edge * 4, 0 ) );
    };
    const auto getEdge = [&]
    {
        Step();
        const SharedPtr<Texture>& texture = frame->textures.at( "skybox" );
        return texture->GetName() == "dawn.dds" ? texture->GetOgreTexture()->getWidth() : 0;
    };
    params.desc.skybox.environment = "dawn.dds";
    EXPECT_EQ( getEdge(), 0u );
    EXPECT_THAT( reports.TakeAssertions(), ElementsAre( HasSubstr( "dawn.dds" ) ) );
    for ( const std::uint32_t edge : { 4, 8 } )
    {
        writePicture( edge );
        EXPECT_TRUE( Eventually( [&] { return getEdge() == edge; } ) );
    }
}

TEST_F( Look, FogComesBackWhenItsSwitchIsCleared )
{
    params.desc.fog.density = 0.3f;
    for ( const bool isOff : { false, true, false } )
    {
        g_disableFog.SetValue( isOff );
        Step();
        EXPECT_EQ( frame->fog.density, isOff ? 0 : 0.3f );
    }
}

TEST( UserRenderableFlags, AreNamedInTexts )
{
    ReportRecorder reports;
    UserRenderableFlagIds& ids = UserRenderableFlagIds::Instance();
    const std::uint32_t wet = 1u << ids.GetOrAddId( "wet" ), hot = 1u << ids.GetOrAddId( "hot" );
    EXPECT_EQ( ParseUserFlags( "hot|wet" ), wet | hot );
    EXPECT_EQ( ParseUserFlags( "" ), 0u );
    EXPECT_EQ( ids.FlagsToString( wet | hot ), "wet|hot" );
    EXPECT_THROW( ParseUserFlags( "wet|dry" ), AbortReported );
    EXPECT_THROW( ids.FlagsToString( 1u << 31 ), AbortReported );
}

TEST( DebugRenderableInjector, DropsWhatHasExpiredAndTheOldestOfTooMany )
{
    DebugRenderableInjector injector;
    injector.DrawLine( {}, { 1, 2, 3 }, {}, 1h );
    injector.DrawLine( {}, {}, {}, 0ms );
    ASSERT_EQ( injector.GetPrimitives().size(), 1u );
    EXPECT_EQ( static_cast<const LinePrimitive&>( *injector.GetPrimitives()[0] ).p2, Vector3( 1, 2, 3 ) );

    const SharedPtr<BoxPrimitive> box = MakeShared<BoxPrimitive>();
    for ( std::size_t i = 0; i < DebugRenderableInjector::cMaxPrimitives; ++i )
        injector.Draw( box, 1h );
    const auto primitives = injector.GetPrimitives();
    EXPECT_EQ( primitives.size(), DebugRenderableInjector::cMaxPrimitives );
    EXPECT_EQ( primitives[0]->type, PRIMITIVE_BOX );
}
