#include <gmock/gmock.h>

#include <contrib/ogre/material/AutoParamDataSource.h>
#include <contrib/ogre/material/ProgramParameters.h>
#include <support/ReportRecorder.h>

using namespace Vorl;
using testing::FloatNear;
using testing::Pointwise;

namespace
{

using Floats = std::vector<float>;

constexpr Math::Matrix4 cCounting{
    { { 1, 2, 3, 4 }, { 5, 6, 7, 8 }, { 9, 10, 11, 12 }, { 13, 14, 15, 16 } } };

Math::Matrix4 Moved( float x, float y, float z )
{
    return Math::Matrix4::MakeTransform( {}, { x, y, z }, Math::Vector3( 1 ) );
}

struct ShaderConstants : testing::Test
{
    /// For a buffer that ends with the last value of its one constant, so that the sanitizer sees each one too many.
    static ProgramParameters MakeParameters( ShaderConstant constant )
    {
        constant.name = "c";
        const auto size =
            std::uint32_t( constant.GetValueOffset( constant.GetValueCount() - 1 ) + sizeof( float ) );
        return ProgramParameters( MakeShared<ConstantLayout>( Vector<ShaderConstant>{ constant }, size ) );
    }

    Floats Fill( const ProgramParameters& parameters, const CustomParameterSource* custom = nullptr )
    {
        Floats buffer( parameters.GetLayout().GetBufferSize() / sizeof( float ), -1 );
        parameters.Fill( buffer.data(), source, custom );
        return buffer;
    }

    Floats Evaluate(
        const char* name, ShaderConstant constant = { .columns = 4 }, AutoArgument argument = {} )
    {
        ProgramParameters parameters = MakeParameters( constant );
        parameters.SetNamedAutoConstant( "c", *FindAutoConstant( name ), argument );
        return Fill( parameters );
    }

    ReportRecorder reports;
    DrawHistory history;
    DrawTables tables{ .history = &history };
    AutoParamDataSource source{ &tables };
};

} // namespace

TEST_F( ShaderConstants, HaveTheTypeNumbersAndArgumentsThatScriptsRelyOn )
{
    using enum AutoConstant::Extra;
    const std::span<const AutoConstant> all = GetAutoConstants();
    ASSERT_EQ( all.size(), 156u );
    for ( const auto& [type, name] : { std::pair( 19, "reprojection_matrix" ), { 51, "pbrlight_params" },
              { 100, "custom" }, { 134, "shadow_channel" } } )
        EXPECT_EQ( FindAutoConstant( name ), &all[type] );
    for ( std::size_t type = 0; type < all.size(); ++type )
    {
        const auto in = [&]( std::size_t first, std::size_t last ) { return type >= first && type <= last; };
        const bool hasIndex = in( 47, 79 ) || in( 82, 88 ) || in( 91, 100 ) || in( 141, 144 ) ||
                              type == 136 || type == 139 || type == 147;
        EXPECT_EQ( all[type].extra, hasIndex ? Index : in( 101, 117 ) ? Factor : None ) << all[type].name;
        EXPECT_EQ( all[type].isInteger, type == 118 || type == 125 || type == 134 ) << all[type].name;
    }
}

TEST_F( ShaderConstants, NeverTakeMoreThanTheyHold )
{
    const Math::Matrix4 bones[5] = {};
    source.SetObject( 0, bones );
    for ( const AutoConstant& automatic : GetAutoConstants() )
        for ( const ShaderConstant& shape :
            { ShaderConstant{}, { .columns = 3, .elements = 2 }, { .rows = 3, .columns = 4, .elements = 2 },
                { .rows = 2, .columns = 2, .isRowMajor = true } } )
        {
            ProgramParameters parameters = MakeParameters( shape );
            parameters.SetNamedAutoConstant( "c", automatic, { 1'000'000'000 } );
            Floats buffer( 64, -7 );
            parameters.Fill( buffer.data(), source, nullptr );
            const auto end = buffer.begin() + parameters.GetLayout().GetBufferSize() / sizeof( float );
            EXPECT_EQ( std::count( end, buffer.end(), -7 ), buffer.end() - end ) << automatic.name;
        }
    EXPECT_EQ( reports.TakeAssertions(),
        Texts{ "The shader constant 'c' gets no value: what is drawn has no parameter of that name" } );
}

TEST_F( ShaderConstants, LieAsHlslPacksThem )
{
    source.SetObject( 0, { &cCounting, 1 } );
    const std::pair<ShaderConstant, Floats> cases[] = {
        { { .rows = 4, .columns = 4 }, { 1, 5, 9, 13, 2, 6, 10, 14, 3, 7, 11, 15, 4, 8, 12, 16 } },
        { { .rows = 3, .columns = 4 }, { 1, 5, 9, 0, 2, 6, 10, 0, 3, 7, 11, 0, 4, 8, 12 } },
        { { .rows = 3, .columns = 3, .isRowMajor = true }, { 1, 2, 3, 0, 5, 6, 7, 0, 9, 10, 11 } },
    };
    for ( const auto& [shape, expected] : cases )
        EXPECT_EQ( Evaluate( "world_matrix", shape ), expected );
    EXPECT_EQ( Evaluate( "world_matrix_array_3x4", { .columns = 4, .elements = 2 } ),
        ( Floats{ 1, 2, 3, 4, 5, 6, 7, 8 } ) );

    ProgramParameters pairs = MakeParameters( { .columns = 2, .elements = 2 } );
    pairs.SetNamedConstant( "c", Floats{ 1, 2, 3, 4, 5 } );
    EXPECT_EQ( Fill( pairs ), ( Floats{ 1, 2, 0, 0, 3, 4 } ) );
}

TEST_F( ShaderConstants, ComeFromTheDrawThenTheRendererThenTheFirstSetThenTheMaterial )
{
    struct Draw final : CustomParameterSource
    {
        std::span<const float> FindCustomParameter( IdString ) const override { return values; }

        Floats values{ 5, 99 };
    } draw;

    ProgramParameters parameters = MakeParameters( {} );
    parameters.SetNamedConstant( "c", Floats{ 1 } );
    EXPECT_EQ( Fill( parameters ), Floats{ 1 } );
    for ( const auto& [name, value] : { std::pair( "first", 2.0f ), { "second", 3.0f } } )
    {
        const auto set = MakeShared<SharedParameters>( name );
        set->Define( std::array{ SharedParameters::Definition{ "c", false, { 0 } } } );
        parameters.AddSharedParameters( set );
        set->SetNamedConstant( "c", Floats{ value, 99 } );
    }
    EXPECT_EQ( Fill( parameters ), Floats{ 2 } );
    source.frame.time = 2;
    parameters.SetNamedAutoConstant( "c", *FindAutoConstant( "time" ), { .factor = 2 } );
    EXPECT_EQ( Fill( parameters ), Floats{ 4 } );
    EXPECT_EQ( Fill( parameters, &draw ), Floats{ 5 } );
}

TEST_F( ShaderConstants, TakeNoIntegersForFloats )
{
    ProgramParameters parameters = MakeParameters( {} );
    const auto set = MakeShared<SharedParameters>( "world" );
    set->Define( std::array{ SharedParameters::Definition{ "c", true, { 7 } } } );
    parameters.AddSharedParameters( set );
    EXPECT_EQ( Fill( parameters ), Floats{ 0 } );
    EXPECT_EQ( reports.TakeAssertions(),
        Texts{ "The shared constant c is left out: the set has integers, and the program does not" } );
}

TEST_F( ShaderConstants, RememberTheLastFrame )
{
    const Math::Matrix4 now[] = { Moved( 1, 0, 0 ), Moved( 2, 0, 0 ) };
    const Math::Matrix4 before = Moved( 7, 0, 0 );
    history.worldMatrices[MakeHistoryKey( 1, 2 )] = { &before, 1 };
    source.SetObject( MakeHistoryKey( 1, 2 ), now );
    const Floats rows = Evaluate( "prev_world_matrix_array_3x4", { .columns = 4, .elements = 6 } );
    EXPECT_EQ( rows[3], 7 );
    EXPECT_EQ( rows[15], 2 ); // it had no second matrix then
    source.SetObject( MakeHistoryKey( 2, 1 ), now );
    EXPECT_EQ( source.GetPrevWorldMatrix(), now[0] );

    const Math::Matrix4 projection{
        { { 2, 0, 0, 0 }, { 0, 3, 0, 0 }, { 0, 0, -1.5f, -1 }, { 0, 0, -1, 0 } } };
    const Math::Vector4 point( 1, 2, -9, 1 );
    source.SetCamera( { "eye", Moved( 4, 0, 1 ), projection } );
    history.viewProjections["eye"] = source.GetPreciseViewProjection();
    const Math::Vector4 then = Transformed( source.GetViewProjectionMatrix(), point );
    source.SetCamera( { "eye", Moved( 0, 5, 0 ), projection } );
    const Math::Vector4 back =
        Transformed( source.GetReprojectionMatrix(), Transformed( source.GetViewProjectionMatrix(), point ) );
    for ( int i = 0; i < 4; ++i )
        EXPECT_NEAR( back[i], then[i], 1e-4 );

    source.SetCamera( { .projection = {} } );
    EXPECT_EQ( source.GetInverseViewProjectionMatrix(), cIdentityMatrix );
}

TEST_F( ShaderConstants, TellOfLightsFogAndSettings )
{
    const Light lights[] = {
        { .position{ 1, 2, 3 }, .colour{ 1, 0.5f, 0, 2 }, .range = 3, .attenuationBias = 1 },
        { .type = LightType::Directional } };
    source.lights = lights;
    source.frame.fogDensity = 0.5f;
    source.frame.fogEnd = 4;
    source.SetCamera( { .position{ 0, 67.5f, 0 }, .nearClip = 1, .farClip = 9, .isPerspective = false } );
    const std::tuple<const char*, std::uint32_t, Floats> cases[] = {
        { "pbrlight_params", 0, { 2, 1, 0, 1 / 16.0f } },
        { "light_position", 0, { 1, 2, 3, 1 } },
        { "light_position", 1, { -1, 0, 0, 0 } },
        { "light_size", 2, { 0.01f, 0, 0, 0 } },
        { "fog_params", 0, { 0.25f, 0, 4, 0.25f } },
        { "near_far_clip_distance", 0, { 1, 9, 0, 0 } },
        { "taa_params", 0, { 1 / 16.0f, 0.25f, 4.16f, 16.66f } },
        { "frame_time", 0, { 16.6667f, 0, 0, 0 } },
        { "texture_size", 16, { 1, 1, 1, 1 } },
        { "texture_focal_params", 8, { 0, 0, 0, 0 } },
        { "prev_velocity_data", 0, { 0, 0, 0, 1 } },
    };
    for ( const auto& [name, index, expected] : cases )
        EXPECT_THAT(
            Evaluate( name, { .columns = 4 }, { index } ), Pointwise( FloatNear( 1e-4f ), expected ) )
            << name;
    EXPECT_EQ( Evaluate( "light_power_array", { .elements = 2 }, { 2 } ), ( Floats{ 2, 0, 0, 0, 1 } ) );
}
