// Records 100,000 draws, a tenth of them with another texture: through a context, and with the same calls made on
// the deferred context by hand. The context should take at most four times as long, and keep no new memory.

#include "RecordedDraws.h"

#include <contrib/ogre/d3d11/D3D11RenderContext.h>
#include <contrib/ogre/d3d11/D3D11Texture.h>

using namespace Ogre;
using namespace RecordedDraws;

namespace
{

void DrawsByHand( benchmark::State& state )
{
    Scene scene( "dx11" );
    ID3D11DeviceContext& context = static_cast<D3D11RenderContext&>( *scene.context ).getDeferredContext();
    std::vector<ID3D11ShaderResourceView*> views;
    for ( const TexturePtr& texture : scene.textures )
        views.push_back( static_cast<D3D11Texture&>( *texture ).getShaderResourceView() );
    scene.Measure( state,
        [&]
        {
            for ( int draw = 0; draw < cDraws; ++draw )
            {
                if ( draw % cDrawsPerTexture == 0 )
                    context.PSSetShaderResources( 0, 1, &views[draw / cDrawsPerTexture % cTextures] );
                context.DrawIndexed( 3, 0, 0 );
            }
        } );
}

} // namespace

BENCHMARK_CAPTURE( DrawsThroughAContext, dx11, "dx11" )->Iterations( 40 )->Unit( benchmark::kMillisecond );
BENCHMARK( DrawsByHand )->Iterations( 40 )->Unit( benchmark::kMillisecond );
