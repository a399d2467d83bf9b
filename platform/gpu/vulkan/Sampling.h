#pragma once

#include <platform/gpu/Descriptor.h>
#include <platform/gpu/vulkan/Context.h>

namespace Gpu::Vulkan
{

/// One sampler for equal descriptions, for as long as the program runs.
VkSampler FindSampler( const Sampler& sampler );

} // namespace Gpu::Vulkan
