#pragma once

#include <memory>

#include <platform/gpu/Pipeline.h>
#include <platform/gpu/vulkan/Context.h>
#include <platform/hlsl/Spirv.h>

namespace Gpu::Vulkan
{

/// A program for Vulkan, which all pipelines with it share.
class Shader
{
public:
    /// Where a register is, for one of the program's needs.
    struct Place
    {
        unsigned binding = 0;
        VkDescriptorType type = VK_DESCRIPTOR_TYPE_UNIFORM_BUFFER;
    };

    /// The one that was made before, if it still lives. `inputs` come from the stage before.
    static std::shared_ptr<const Shader> Find(
        const Program& program, Stage stage, const Hlsl::Locations& inputs );

    Shader( const Program& program, Stage stage, const Hlsl::Locations& inputs );
    Shader( const Shader& ) = delete;
    ~Shader();

    VkShaderModule module = nullptr;
    VkDescriptorSetLayout layout = nullptr;
    unsigned set = 0;          ///< the number of its descriptor set
    std::vector<Place> places; ///< for each need of the program
    Hlsl::Locations outputs;
    std::string error; ///< why there is no module
};

VkShaderStageFlagBits GetFlag( Stage stage );

} // namespace Gpu::Vulkan
