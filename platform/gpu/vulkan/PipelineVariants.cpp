#include <platform/gpu/vulkan/PipelineVariants.h>

#include <algorithm>
#include <cctype>

#include <platform/gpu/vulkan/TexelFormat.h>

namespace Gpu::Vulkan
{
namespace
{

constexpr unsigned cGraphicsSets = 3;

/// As semantics stand in Hlsl::Locations.
std::string GetSemantic( const InputElement& input )
{
    std::string semantic = input.semantic;
    std::ranges::transform(
        semantic, semantic.begin(), []( unsigned char letter ) { return char( std::toupper( letter ) ); } );
    return semantic + std::to_string( input.index );
}

VkPrimitiveTopology GetTopology( int topology )
{
    constexpr int cFirstWithAdjacency = 10;
    if ( topology >= cFirstWithAdjacency )
        return VkPrimitiveTopology(
            VK_PRIMITIVE_TOPOLOGY_LINE_LIST_WITH_ADJACENCY + topology - cFirstWithAdjacency );
    return topology ? VkPrimitiveTopology( topology - 1 ) : VK_PRIMITIVE_TOPOLOGY_TRIANGLE_LIST;
}

// Direct3D counts from 1, and Vulkan from 0.

VkCompareOp GetComparison( int function )
{
    return function ? VkCompareOp( function - 1 ) : VK_COMPARE_OP_ALWAYS;
}

VkStencilOp GetStencilOperation( int operation )
{
    return operation ? VkStencilOp( operation - 1 ) : VK_STENCIL_OP_KEEP;
}

VkBlendOp GetBlendOperation( int operation )
{
    return operation ? VkBlendOp( operation - 1 ) : VK_BLEND_OP_ADD;
}

VkBlendFactor GetBlendFactor( int factor )
{
    constexpr VkBlendFactor cFactors[] = { VK_BLEND_FACTOR_ZERO, VK_BLEND_FACTOR_ZERO, VK_BLEND_FACTOR_ONE,
        VK_BLEND_FACTOR_SRC_COLOR, VK_BLEND_FACTOR_ONE_MINUS_SRC_COLOR, VK_BLEND_FACTOR_SRC_ALPHA,
        VK_BLEND_FACTOR_ONE_MINUS_SRC_ALPHA, VK_BLEND_FACTOR_DST_ALPHA, VK_BLEND_FACTOR_ONE_MINUS_DST_ALPHA,
        VK_BLEND_FACTOR_DST_COLOR, VK_BLEND_FACTOR_ONE_MINUS_DST_COLOR, VK_BLEND_FACTOR_SRC_ALPHA_SATURATE,
        VK_BLEND_FACTOR_ZERO, VK_BLEND_FACTOR_ZERO, VK_BLEND_FACTOR_CONSTANT_COLOR,
        VK_BLEND_FACTOR_ONE_MINUS_CONSTANT_COLOR, VK_BLEND_FACTOR_SRC1_COLOR,
        VK_BLEND_FACTOR_ONE_MINUS_SRC1_COLOR, VK_BLEND_FACTOR_SRC1_ALPHA,
        VK_BLEND_FACTOR_ONE_MINUS_SRC1_ALPHA };
    return std::size_t( factor ) < std::size( cFactors ) ? cFactors[factor] : VK_BLEND_FACTOR_ZERO;
}

VkStencilOpState GetStencil( const FixedState& fixed, const FixedState::Stencil& side )
{
    return { GetStencilOperation( side.fail ), GetStencilOperation( side.pass ),
        GetStencilOperation( side.depthFail ), GetComparison( side.function ), fixed.stencilReadMask,
        fixed.stencilWriteMask, 0 };
}

VkCullModeFlags GetCullMode( int mode )
{
    constexpr int cFront = 2, cBack = 3;
    return mode == cFront  ? VK_CULL_MODE_FRONT_BIT
           : mode == cBack ? VK_CULL_MODE_BACK_BIT
                           : VK_CULL_MODE_NONE;
}

VkPipelineColorBlendAttachmentState GetBlending( const FixedState& fixed )
{
    return { fixed.blending, GetBlendFactor( fixed.colour.source ),
        GetBlendFactor( fixed.colour.destination ), GetBlendOperation( fixed.colour.operation ),
        GetBlendFactor( fixed.alpha.source ), GetBlendFactor( fixed.alpha.destination ),
        GetBlendOperation( fixed.alpha.operation ), VkColorComponentFlags( fixed.writeMask & 0xF ) };
}

} // namespace

PipelineVariants::PipelineVariants( const Pipeline& pipeline )
{
    for ( unsigned location = 0; const InputElement& input : pipeline.inputs )
        m_inputs.emplace( GetSemantic( input ), location++ );
    const bool computes = !pipeline.GetProgram( Stage::Compute ).name.empty();
    Hlsl::Locations inputs = m_inputs;
    for ( const Stage stage : { Stage::Vertex, Stage::Geometry, Stage::Pixel, Stage::Compute } )
    {
        const Program& program = pipeline.GetProgram( stage );
        if ( program.name.empty() || computes != ( stage == Stage::Compute ) )
            continue;
        auto& shader = shaders[std::size_t( stage )] =
            Shader::Find( program, stage, computes ? Hlsl::Locations() : inputs );
        if ( !shader->module )
        {
            m_error = program.name + " of " + program.sourceName + ": " + shader->error;
            return;
        }
        inputs = shader->outputs;
    }

    // A stage without a program has an empty set.
    static const VkDescriptorSetLayout s_empty = []
    {
        const VkDescriptorSetLayoutCreateInfo info{
            .sType = VK_STRUCTURE_TYPE_DESCRIPTOR_SET_LAYOUT_CREATE_INFO };
        VkDescriptorSetLayout empty = nullptr;
        Check( vkCreateDescriptorSetLayout( GetContext().device, &info, nullptr, &empty ),
            "vkCreateDescriptorSetLayout" );
        return empty;
    }();
    std::array<VkDescriptorSetLayout, cGraphicsSets> sets;
    sets.fill( s_empty );
    for ( std::size_t stage = 0; stage < cStageCount; ++stage )
        if ( shaders[stage] )
            sets[shaders[stage]->set] = shaders[stage]->layout;
    const VkPipelineLayoutCreateInfo info{ .sType = VK_STRUCTURE_TYPE_PIPELINE_LAYOUT_CREATE_INFO,
        .setLayoutCount = computes ? 1 : cGraphicsSets,
        .pSetLayouts = sets.data() };
    Check( vkCreatePipelineLayout( GetContext().device, &info, nullptr, &layout ), "vkCreatePipelineLayout" );
}

PipelineVariants::~PipelineVariants()
{
    for ( const auto& [kind, pipeline] : m_variants )
        vkDestroyPipeline( GetContext().device, pipeline, nullptr );
    vkDestroyPipelineLayout( GetContext().device, layout, nullptr );
}

VkPipeline PipelineVariants::Get( const Pipeline& pipeline, const Kind& kind )
{
    if ( !m_error.empty() )
        return nullptr;
    const auto found = std::ranges::find( m_variants, kind, &std::pair<Kind, VkPipeline>::first );
    if ( found != m_variants.end() )
        return found->second;
    return m_variants.emplace_back( kind, Create( pipeline, kind ) ).second;
}

VkPipeline PipelineVariants::Create( const Pipeline& pipeline, const Kind& kind ) const
{
    const VkDevice device = GetContext().device;
    VkPipeline made = nullptr;
    std::vector<VkPipelineShaderStageCreateInfo> stages;
    for ( std::size_t stage = 0; stage < cStageCount; ++stage )
        if ( shaders[stage] )
            stages.push_back( { .sType = VK_STRUCTURE_TYPE_PIPELINE_SHADER_STAGE_CREATE_INFO,
                .stage = GetFlag( Stage( stage ) ),
                .module = shaders[stage]->module,
                .pName = "main" } );
    if ( shaders[std::size_t( Stage::Compute )] )
    {
        const VkComputePipelineCreateInfo info{
            .sType = VK_STRUCTURE_TYPE_COMPUTE_PIPELINE_CREATE_INFO, .stage = stages[0], .layout = layout };
        Check( vkCreateComputePipelines( device, nullptr, 1, &info, nullptr, &made ),
            "vkCreateComputePipelines" );
        return made;
    }

    // Strides are set with the buffers.
    std::vector<VkVertexInputBindingDescription> buffers;
    std::vector<VkVertexInputAttributeDescription> elements;
    for ( const InputElement& input : pipeline.inputs )
    {
        if ( std::ranges::find( buffers, input.slot, &VkVertexInputBindingDescription::binding ) ==
             buffers.end() )
            buffers.push_back( { input.slot, 0, VK_VERTEX_INPUT_RATE_VERTEX } );
        elements.push_back( { m_inputs.at( GetSemantic( input ) ), input.slot,
            GetColourFormat( input.format ), input.offset } );
    }
    const VkPipelineVertexInputStateCreateInfo vertexInput{
        .sType = VK_STRUCTURE_TYPE_PIPELINE_VERTEX_INPUT_STATE_CREATE_INFO,
        .vertexBindingDescriptionCount = unsigned( buffers.size() ),
        .pVertexBindingDescriptions = buffers.data(),
        .vertexAttributeDescriptionCount = unsigned( elements.size() ),
        .pVertexAttributeDescriptions = elements.data() };
    const VkPipelineInputAssemblyStateCreateInfo assembly{
        .sType = VK_STRUCTURE_TYPE_PIPELINE_INPUT_ASSEMBLY_STATE_CREATE_INFO,
        .topology = GetTopology( kind.topology ) };
    const VkPipelineViewportStateCreateInfo viewport{
        .sType = VK_STRUCTURE_TYPE_PIPELINE_VIEWPORT_STATE_CREATE_INFO,
        .viewportCount = 1,
        .scissorCount = 1 };

    constexpr int cWireframe = 2;
    const FixedState& fixed = pipeline.fixed;
    const VkPipelineRasterizationStateCreateInfo rasterization{
        .sType = VK_STRUCTURE_TYPE_PIPELINE_RASTERIZATION_STATE_CREATE_INFO,
        .depthClampEnable = true,
        .polygonMode = fixed.fillMode == cWireframe ? VK_POLYGON_MODE_LINE : VK_POLYGON_MODE_FILL,
        .cullMode = GetCullMode( fixed.cullMode ),
        .frontFace = fixed.frontCounterClockwise ? VK_FRONT_FACE_COUNTER_CLOCKWISE : VK_FRONT_FACE_CLOCKWISE,
        .depthBiasEnable = fixed.depthBias != 0 || fixed.slopeScaledDepthBias != 0,
        .depthBiasConstantFactor = float( fixed.depthBias ),
        .depthBiasSlopeFactor = fixed.slopeScaledDepthBias,
        .lineWidth = 1 };
    const VkPipelineMultisampleStateCreateInfo samples{
        .sType = VK_STRUCTURE_TYPE_PIPELINE_MULTISAMPLE_STATE_CREATE_INFO,
        .rasterizationSamples = VK_SAMPLE_COUNT_1_BIT };
    const VkPipelineDepthStencilStateCreateInfo depthStencil{
        .sType = VK_STRUCTURE_TYPE_PIPELINE_DEPTH_STENCIL_STATE_CREATE_INFO,
        .depthTestEnable = fixed.depthTest,
        .depthWriteEnable = fixed.depthWrite,
        .depthCompareOp = GetComparison( fixed.depthFunction ),
        .stencilTestEnable = fixed.stencil,
        .front = GetStencil( fixed, fixed.frontStencil ),
        .back = GetStencil( fixed, fixed.backStencil ) };

    unsigned targetCount = 0;
    for ( unsigned slot = 0; slot < cMaxTargets; ++slot )
        if ( kind.targets[slot] )
            targetCount = slot + 1;
    std::vector blending( targetCount, GetBlending( fixed ) );
    if ( !shaders[std::size_t( Stage::Pixel )] )
        for ( VkPipelineColorBlendAttachmentState& target : blending )
            target.colorWriteMask = 0; // nobody says what
    const VkPipelineColorBlendStateCreateInfo blend{
        .sType = VK_STRUCTURE_TYPE_PIPELINE_COLOR_BLEND_STATE_CREATE_INFO,
        .attachmentCount = targetCount,
        .pAttachments = blending.data(),
        .blendConstants = { 1, 1, 1, 1 } };
    constexpr VkDynamicState cDynamic[] = { VK_DYNAMIC_STATE_VIEWPORT, VK_DYNAMIC_STATE_SCISSOR,
        VK_DYNAMIC_STATE_STENCIL_REFERENCE, VK_DYNAMIC_STATE_VERTEX_INPUT_BINDING_STRIDE };
    const VkPipelineDynamicStateCreateInfo dynamic{
        .sType = VK_STRUCTURE_TYPE_PIPELINE_DYNAMIC_STATE_CREATE_INFO,
        .dynamicStateCount = unsigned( std::size( cDynamic ) - buffers.empty() ), // without buffers no stride
        .pDynamicStates = cDynamic };
    const VkPipelineRenderingCreateInfo targets{ .sType = VK_STRUCTURE_TYPE_PIPELINE_RENDERING_CREATE_INFO,
        .colorAttachmentCount = targetCount,
        .pColorAttachmentFormats = kind.targets.data(),
        .depthAttachmentFormat = kind.depth,
        .stencilAttachmentFormat =
            GetAspects( kind.depth ) & VK_IMAGE_ASPECT_STENCIL_BIT ? kind.depth : VK_FORMAT_UNDEFINED };
    const VkGraphicsPipelineCreateInfo info{ .sType = VK_STRUCTURE_TYPE_GRAPHICS_PIPELINE_CREATE_INFO,
        .pNext = &targets,
        .stageCount = unsigned( stages.size() ),
        .pStages = stages.data(),
        .pVertexInputState = &vertexInput,
        .pInputAssemblyState = &assembly,
        .pViewportState = &viewport,
        .pRasterizationState = &rasterization,
        .pMultisampleState = &samples,
        .pDepthStencilState = &depthStencil,
        .pColorBlendState = &blend,
        .pDynamicState = &dynamic,
        .layout = layout };
    Check(
        vkCreateGraphicsPipelines( device, nullptr, 1, &info, nullptr, &made ), "vkCreateGraphicsPipelines" );
    return made;
}

} // namespace Gpu::Vulkan
