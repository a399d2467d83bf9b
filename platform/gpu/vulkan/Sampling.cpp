#include <platform/gpu/vulkan/Sampling.h>

#include <algorithm>
#include <utility>
#include <vector>

namespace Gpu::Vulkan
{
namespace
{

// Bits of Direct3D's filters.
constexpr unsigned cLinearLevels = 0x01;
constexpr unsigned cLinearLarger = 0x04;
constexpr unsigned cLinearSmaller = 0x10;
constexpr unsigned cAnisotropic = 0x40;
constexpr unsigned cComparing = 0x80;

VkSamplerAddressMode GetAddressing( unsigned mode )
{
    constexpr VkSamplerAddressMode cModes[] = { VK_SAMPLER_ADDRESS_MODE_REPEAT,
        VK_SAMPLER_ADDRESS_MODE_REPEAT, VK_SAMPLER_ADDRESS_MODE_MIRRORED_REPEAT,
        VK_SAMPLER_ADDRESS_MODE_CLAMP_TO_EDGE, VK_SAMPLER_ADDRESS_MODE_CLAMP_TO_BORDER,
        VK_SAMPLER_ADDRESS_MODE_MIRROR_CLAMP_TO_EDGE };
    return mode < std::size( cModes ) ? cModes[mode] : VK_SAMPLER_ADDRESS_MODE_REPEAT;
}

VkSampler Create( const Sampler& sampler )
{
    const auto getFilter = [&]( unsigned bit )
    { return sampler.filter & bit ? VK_FILTER_LINEAR : VK_FILTER_NEAREST; };
    const auto& [red, green, blue, alpha] = sampler.border;
    const VkSamplerCustomBorderColorCreateInfoEXT border{
        .sType = VK_STRUCTURE_TYPE_SAMPLER_CUSTOM_BORDER_COLOR_CREATE_INFO_EXT,
        .customBorderColor = { { red, green, blue, alpha } } };
    const bool hasBorder = std::ranges::count( sampler.addressing, 4 ) > 0;
    const VkSamplerCreateInfo info{ .sType = VK_STRUCTURE_TYPE_SAMPLER_CREATE_INFO,
        .pNext = hasBorder ? &border : nullptr,
        .magFilter = getFilter( cLinearLarger ),
        .minFilter = getFilter( cLinearSmaller ),
        .mipmapMode =
            sampler.filter & cLinearLevels ? VK_SAMPLER_MIPMAP_MODE_LINEAR : VK_SAMPLER_MIPMAP_MODE_NEAREST,
        .addressModeU = GetAddressing( sampler.addressing[0] ),
        .addressModeV = GetAddressing( sampler.addressing[1] ),
        .addressModeW = GetAddressing( sampler.addressing[2] ),
        .anisotropyEnable = ( sampler.filter & cAnisotropic ) != 0,
        .maxAnisotropy = float( std::clamp<unsigned>( sampler.maxAnisotropy, 1, 16 ) ),
        .compareEnable = ( sampler.filter & cComparing ) != 0,
        .compareOp = sampler.comparison ? VkCompareOp( sampler.comparison - 1 ) : VK_COMPARE_OP_NEVER,
        .maxLod = VK_LOD_CLAMP_NONE,
        .borderColor =
            hasBorder ? VK_BORDER_COLOR_FLOAT_CUSTOM_EXT : VK_BORDER_COLOR_FLOAT_TRANSPARENT_BLACK };
    VkSampler made = nullptr;
    Check( vkCreateSampler( GetContext().device, &info, nullptr, &made ), "vkCreateSampler" );
    return made;
}

} // namespace

VkSampler FindSampler( const Sampler& sampler )
{
    static auto& s_samplers = *new std::vector<std::pair<Sampler, VkSampler>>;
    const auto found = std::ranges::find( s_samplers, sampler, &std::pair<Sampler, VkSampler>::first );
    return found != s_samplers.end() ? found->second
                                     : s_samplers.emplace_back( sampler, Create( sampler ) ).second;
}

} // namespace Gpu::Vulkan
