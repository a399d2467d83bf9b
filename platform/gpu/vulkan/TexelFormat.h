#pragma once

#include <directx/dxgiformat.h>
#include <vulkan/vulkan.h>

namespace Gpu::Vulkan
{

/// The counterpart of a format, for colours; of typeless ones that which their views can differ from. Undefined
/// where there is none.
VkFormat GetColourFormat( DXGI_FORMAT format );

/// Vulkan's format for a depth buffer, whichever of its formats is given.
VkFormat GetDepthFormat( DXGI_FORMAT format );

/// Whether it is only for depth.
bool IsDepth( DXGI_FORMAT format );

/// What a view in that format of a depth buffer shows to programs.
VkImageAspectFlags GetReadAspect( DXGI_FORMAT format );

/// All that the Vulkan format has.
VkImageAspectFlags GetAspects( VkFormat format );

/// How a program reads the channels of the format.
VkComponentMapping GetChannels( DXGI_FORMAT format );

} // namespace Gpu::Vulkan
