#include <contrib/ogre/render/RenderCapabilities.h>

#include <OgreLogManager.h>

namespace Ogre
{

void RenderCapabilities::log() const
{
    LogManager& log = LogManager::getSingleton();
    if ( !log.getDefaultLog() )
        return;
    log.stream() << "RenderSystem Name: " << renderSystemName;
    log.stream() << "GPU Vendor: " << RenderSystemCapabilities::vendorToString( vendor );
    log.stream() << "Device Name: " << deviceName;
    log.stream() << "Driver Version: " << driverVersion.toString();
    log.stream() << "Dedicated video memory: " << ( dedicatedVideoMemory >> 20 ) << " MiB";
    for ( const auto& [name, present] : { std::pair( "Constant buffer offsets", constantBufferOffsets ),
              { "Unordered-access buffer offsets", unorderedAccessBufferOffsets }, { "Tearing", tearing },
              { "Shader model 6.3", shaderModel63 }, { "DirectX raytracing support", rayTracing },
              { "Variable-rate shading", variableRateShading },
              { "16-bit minimum precision", minPrecision16 } } )
        log.stream() << " * " << name << ": " << ( present ? "yes" : "no" );
    log.stream() << "Device outputs:";
    for ( const Vorl::DisplayDeviceInfo& display : displays )
        log.stream() << " * " << display.deviceName << " (" << display.monitorName
                     << "): " << display.currentResolution.width << 'x' << display.currentResolution.height
                     << ( display.primary ? ", primary" : "" );
}

} // namespace Ogre
