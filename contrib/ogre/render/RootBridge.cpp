#include <contrib/ogre/render/RootBridge.h>

#include <OgreRoot.h>

namespace Ogre
{

namespace
{

constexpr Capabilities cOfEveryCard[] = { RSC_ANISOTROPY, RSC_HWSTENCIL, RSC_32BIT_INDEX, RSC_VERTEX_PROGRAM,
    RSC_FRAGMENT_PROGRAM, RSC_GEOMETRY_PROGRAM, RSC_COMPUTE_PROGRAM, RSC_SCISSOR_TEST, RSC_TWO_SIDED_STENCIL,
    RSC_STENCIL_WRAP, RSC_USER_CLIP_PLANES, RSC_VERTEX_FORMAT_UBYTE4, RSC_INFINITE_FAR_PLANE,
    RSC_HWRENDER_TO_TEXTURE, RSC_TEXTURE_FLOAT, RSC_NON_POWER_OF_2_TEXTURES, RSC_TEXTURE_1D, RSC_TEXTURE_3D,
    RSC_TEXTURE_2D_ARRAY, RSC_VERTEX_TEXTURE_FETCH, RSC_TEXTURE_COMPRESSION, RSC_TEXTURE_COMPRESSION_DXT,
    RSC_TEXTURE_COMPRESSION_BC4_BC5 };

void addProfiles( RenderSystemCapabilities& library, std::initializer_list<const char*> profiles )
{
    for ( const char* profile : profiles )
        library.addShaderProfile( profile );
}

} // namespace

RootBridge::RootBridge( const RenderCapabilities& capabilities )
{
    mCurrentCapabilities = mRealCapabilities = new RenderSystemCapabilities; // the base deletes it
    RenderSystemCapabilities& library = *mRealCapabilities;
    library.setRenderSystemName( capabilities.renderSystemName );
    library.setDeviceName( capabilities.deviceName );
    library.setVendor( capabilities.vendor );
    library.setDriverVersion( mDriverVersion = capabilities.driverVersion );
    library.setNumTextureUnits( capabilities.textureUnits );
    library.setStencilBufferBitDepth( 8 );
    library.setNumMultiRenderTargets( MultiDrawTarget::cMaxSurfaces );
    for ( const Capabilities capability : cOfEveryCard )
        library.setCapability( capability );
    addProfiles( library, { "hlsl", "vs_4_0", "vs_4_1", "vs_5_0", "vs_5_1", "ps_4_0", "ps_4_1", "ps_5_0",
                              "ps_5_1", "gs_5_0", "gs_5_1", "cs_5_0", "cs_5_1" } );
    if ( capabilities.shaderModel63 )
        addProfiles( library, { "vs_6_0", "ps_6_0", "gs_6_0", "cs_6_0" } );
    if ( capabilities.rayTracing )
        addProfiles( library, { "dxc", "lib_6_3" } );

    if ( !GpuProgramManager::getSingletonPtr() )
        m_programManager.emplace();
    Root::getSingleton().setRenderSystem( this );
}

RootBridge::~RootBridge()
{
    Root::getSingleton().setRenderSystem( nullptr );
}

} // namespace Ogre
