#pragma once

#include <cstdint>
#include <vector>

#include <OgrePrerequisites.h>
#include <OgreRenderSystemCapabilities.h>

namespace Vorl
{

/// A monitor that the card can show on.
struct DisplayDeviceInfo
{
    struct Resolution
    {
        std::uint32_t width = 0;
        std::uint32_t height = 0;

        auto operator<=>( const Resolution& ) const = default;
    };

    std::vector<Resolution> resolutions; ///< from the widest down
    Resolution currentResolution;
    std::string deviceName;  ///< what the option "window_display" is looked for in
    std::string monitorName; ///< empty when it is not known
    bool primary = false;
};

} // namespace Vorl

namespace Ogre
{

/// What the card in use can do. What the library itself looks up, such as shader profiles, is made of this.
struct RenderCapabilities
{
    /// Writes all of it to the library's log.
    void log() const;

    String renderSystemName;
    String deviceName;
    GPUVendor vendor = GPU_UNKNOWN;
    DriverVersion driverVersion;
    std::uint64_t dedicatedVideoMemory = 0; ///< in bytes
    std::vector<Vorl::DisplayDeviceInfo> displays;

    std::uint16_t textureUnits = 16;
    std::uint16_t shadingRateTileSize = 0;

    bool constantBufferOffsets = false;        ///< else a uniform buffer is bound whole
    bool unorderedAccessBufferOffsets = false; ///< else such a buffer is bound at offset 0
    bool tearing = false;
    bool shaderModel63 = false;
    bool rayTracing = false;
    bool variableRateShading = false;
    bool minPrecision16 = false;
};

} // namespace Ogre
