#include <benchmark/benchmark.h>

#include <contrib/ogre/material/AutoParamDataSource.h>
#include <contrib/ogre/material/ProgramParameters.h>

using namespace Vorl;

namespace
{

constexpr std::size_t cDraws = 100'000;

/// Twelve constants: three matrices and five vectors that are automatic, one that is shared, three of the material.
struct alignas( 256 ) Buffer
{
    Math::Matrix4 matrices[3];
    Math::Vector4 vectors[9];
};

constexpr const char* cAutomatic[] = { "world_matrix", "viewproj_matrix", "worldviewproj_matrix",
    "camera_position", "time", "fog_colour", "ambient_light_colour", "light_diffuse_colour" };

struct Scene
{
    Scene()
    {
        source.SetCamera( {} );
        source.lights = { &light, 1 };
    }

    Light light;
    AutoParamDataSource source;
    std::vector<Math::Matrix4> worlds = std::vector( cDraws, cIdentityMatrix );
    std::vector<Buffer> buffers = std::vector<Buffer>( cDraws );
};

IdString GetName( std::size_t constant )
{
    return IdString( "c" + std::to_string( constant ) );
}

void FillFromParameters( benchmark::State& state )
{
    Vector<ShaderConstant> constants;
    std::uint32_t offset = 0;
    for ( std::uint32_t i = 0; i < 12; offset += constants[i++].GetElementStride() )
        constants.push_back(
            { .name = GetName( i ), .offset = offset, .rows = i < 3 ? 4u : 1u, .columns = 4 } );
    ProgramParameters parameters( MakeShared<ConstantLayout>( constants, offset ) );
    for ( std::size_t i = 0; i < std::size( cAutomatic ); ++i )
        parameters.SetNamedAutoConstant( GetName( i ).GetStringHash(), *FindAutoConstant( cAutomatic[i] ) );
    const auto set = MakeShared<SharedParameters>( "set" );
    set->Define( std::array{ SharedParameters::Definition{ GetName( 8 ), false, { 0, 0, 0, 0 } } } );
    parameters.AddSharedParameters( set );

    Scene scene;
    for ( auto _ : state )
        for ( std::size_t draw = 0; draw < cDraws; ++draw )
        {
            scene.source.SetObject( draw, { &scene.worlds[draw], 1 } );
            parameters.Fill( &scene.buffers[draw], scene.source, nullptr );
        }
}

[[gnu::noipa]] void Fill( Buffer& buffer, const AutoParamDataSource& source, const Math::Vector4* own )
{
    buffer.matrices[0] = Transposed( source.GetWorldMatrix() );
    buffer.matrices[1] = Transposed( source.GetViewProjectionMatrix() );
    buffer.matrices[2] =
        Transposed( Concatenate( source.GetViewProjectionMatrix(), source.GetWorldMatrix() ) );
    const Math::Vector3& eye = source.GetCamera().position;
    buffer.vectors[0] = { eye.x, eye.y, eye.z, 1 };
    buffer.vectors[1] = { source.frame.time, 0, 0, 0 };
    buffer.vectors[2] = source.frame.fogColour;
    buffer.vectors[3] = source.frame.ambientLight;
    buffer.vectors[4] = source.lights[0].colour;
    std::copy_n( own, 4, buffer.vectors + 5 );
}

void FillByHand( benchmark::State& state )
{
    const Math::Vector4 own[4];
    Scene scene;
    for ( auto _ : state )
        for ( std::size_t draw = 0; draw < cDraws; ++draw )
        {
            scene.source.SetObject( draw, { &scene.worlds[draw], 1 } );
            Fill( scene.buffers[draw], scene.source, own );
        }
}

} // namespace

BENCHMARK( FillFromParameters )->Unit( benchmark::kMillisecond );
BENCHMARK( FillByHand )->Unit( benchmark::kMillisecond );
