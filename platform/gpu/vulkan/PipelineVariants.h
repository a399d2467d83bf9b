#pragma once

#include <platform/gpu/Commands.h>
#include <platform/gpu/vulkan/Shader.h>

namespace Gpu::Vulkan
{

/// A pipeline for Vulkan, which wants one for each kind of targets and of primitives.
class PipelineVariants
{
public:
    struct Kind
    {
        bool operator==( const Kind& ) const = default;

        std::array<VkFormat, cMaxTargets> targets{};
        VkFormat depth = VK_FORMAT_UNDEFINED;
        int topology = 0;
    };

    explicit PipelineVariants( const Pipeline& pipeline );
    PipelineVariants( const PipelineVariants& ) = delete;
    ~PipelineVariants();

    /// Null when it cannot be made. A compute pipeline has only the empty kind.
    VkPipeline Get( const Pipeline& pipeline, const Kind& kind );

    /// Why it can never be made.
    const std::string& GetError() const { return m_error; }

    std::array<std::shared_ptr<const Shader>, cStageCount> shaders;
    VkPipelineLayout layout = nullptr;

private:
    VkPipeline Create( const Pipeline& pipeline, const Kind& kind ) const;

    std::string m_error;
    Hlsl::Locations m_inputs;
    std::vector<std::pair<Kind, VkPipeline>> m_variants;
};

} // namespace Gpu::Vulkan
