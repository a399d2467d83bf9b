// needs: platform_gpu
//
// Records 100,000 draws, a tenth of them with another texture: through a context, and with the same calls made on
// the command list by hand. The context should take at most four times as long, and keep no new memory.

#include "RecordedDraws.h"

#include <contrib/ogre/d3d12/D3D12RenderContext.h>
#include <contrib/ogre/d3d12/D3D12Texture.h>

using namespace Ogre;
using namespace RecordedDraws;

namespace
{

void DrawsByHand( benchmark::State& state )
{
    Scene scene( "dx12" );
    D3D12Recording& recording = static_cast<D3D12RenderContext&>( *scene.context ).getRecording();
    const UINT tableIndex = static_cast<const D3D12PipelineState*>( scene.pipeline )
                                ->layout.get( D3D12RootLayout::TextureTable, Stage::Fragment )
                                .first;
    std::vector<D3D12_CPU_DESCRIPTOR_HANDLE> views;
    for ( const TexturePtr& texture : scene.textures )
        views.push_back( static_cast<D3D12Texture&>( *texture ).getShaderResourceView() );
    scene.Measure( state,
        [&]
        {
            ID3D12GraphicsCommandList& list = recording.getList();
            for ( int draw = 0; draw < cDraws; ++draw )
            {
                if ( draw % cDrawsPerTexture == 0 )
                    list.SetGraphicsRootDescriptorTable(
                        tableIndex, recording.allocateDescriptorTable(
                                        { &views[draw / cDrawsPerTexture % cTextures], 1 } ) );
                list.DrawIndexedInstanced( 3, 1, 0, 0, 0 );
            }
        } );
}

} // namespace

BENCHMARK_CAPTURE( DrawsThroughAContext, dx12, "dx12" )->Iterations( 40 )->Unit( benchmark::kMillisecond );
BENCHMARK( DrawsByHand )->Iterations( 40 )->Unit( benchmark::kMillisecond );
