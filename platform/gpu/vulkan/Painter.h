#pragma once

#include <span>

#include <platform/gpu/Commands.h>
#include <platform/gpu/vulkan/PipelineVariants.h>
#include <platform/gpu/vulkan/Stream.h>

namespace Gpu
{

/// A register that a program uses, with what is there. The resource is null for samplers, and for what is missing.
struct Fed
{
    const Program::Need* need = nullptr;
    const Descriptor* descriptor = nullptr;
    const Resource* resource = nullptr;
};

/// What a draw or a dispatch needs, found and checked.
struct Supplies
{
    struct Target
    {
        Descriptor view;
        const Resource* texture = nullptr;
    };

    struct Vertices
    {
        Elements elements;
        const Resource* buffer = nullptr; ///< null where a slot is not used, or where nothing is bound
    };

    const Pipeline* pipeline = nullptr;
    std::array<std::vector<Fed>, cStageCount> registers;

    // Of draws.
    int topology = 0;
    std::array<Vertices, cMaxVertexBuffers> vertices;
    Vertices indices;
    std::array<Target, cMaxTargets> targets;
    Target depthTarget;
    Viewport viewport;
    Win32::RECT scissor;
    unsigned stencilReference = 0;
};

} // namespace Gpu

namespace Gpu::Vulkan
{

/// Turns draws and dispatches into Vulkan's, and tells it nothing twice.
class Painter
{
public:
    /// They answer why it could not be done, once for each pipeline.
    std::string Draw( const Supplies& supplies, const Commands::Draw& draw );
    std::string Dispatch( const Supplies& supplies, const Commands::Dispatch& dispatch );

private:
    /// What a register becomes.
    struct Entry
    {
        bool operator==( const Entry& ) const = default;

        VkBuffer buffer = nullptr;
        VkDeviceSize offset = 0;
        VkDeviceSize size = 0;
        VkImageView image = nullptr;
        VkSampler sampler = nullptr;
        VkBufferView texels = nullptr;
    };

    struct BoundSet
    {
        const Shader* shader = nullptr;
        std::vector<Entry> entries;
        VkDescriptorSet set = nullptr;
    };

    struct BoundVertices
    {
        bool operator==( const BoundVertices& ) const = default;

        std::array<VkBuffer, cMaxVertexBuffers> buffers{};
        std::array<VkDeviceSize, cMaxVertexBuffers> offsets{};
        std::array<VkDeviceSize, cMaxVertexBuffers> sizes{};
        std::array<VkDeviceSize, cMaxVertexBuffers> strides{};
    };

    struct Targets
    {
        bool operator==( const Targets& ) const = default;

        std::array<VkImageView, cMaxTargets> colours{};
        VkImageView depth = nullptr;
        bool stencil = false;
        unsigned width = 0;
        unsigned height = 0;
        unsigned slices = 0;
    };

    PipelineVariants* Prepare( const Supplies& supplies, std::string& error );
    void Use( const Resource& resource, bool writes );
    Entry Describe( const Fed& fed, VkDescriptorType type );
    void DescribeRegisters( const Supplies& supplies, const PipelineVariants& pipeline );
    Targets DescribeTargets( const Supplies& supplies, PipelineVariants::Kind& kind );
    VkImageView DescribeTarget( const Supplies::Target& target, bool depth, VkFormat& format, Targets& all );
    // Both are for the uses from that one on.
    void Order( std::size_t first ); ///< waits for others where it must
    void Note( std::size_t first );
    void Render( const Targets& targets );
    void BindSets( const PipelineVariants& pipeline, VkPipelineBindPoint point );
    void BindVertices( const Supplies& supplies, unsigned first );
    void SetArea( const Supplies& supplies );
    void ForgetOldBatch();

    Stream& m_stream = GetStream();

    // Of the command at hand.
    std::vector<std::pair<const Resource*, bool>> m_uses; ///< and whether it is written
    std::array<std::vector<Entry>, cStageCount> m_entries;

    // What Vulkan knows, for as long as a batch or a rendering lasts.
    std::uint64_t m_batch = 0;
    std::uint64_t m_scope = 0;
    Targets m_targets;
    VkPipeline m_pipeline = nullptr;
    VkPipelineLayout m_layout = nullptr;
    std::array<BoundSet, cStageCount> m_sets;
    BoundVertices m_vertices;
    VkViewport m_viewport{};
    VkRect2D m_scissor{};
    int m_stencilReference = -1;
};

Painter& GetPainter();

} // namespace Gpu::Vulkan
