#include <platform/gpu/vulkan/Stream.h>

#include <algorithm>
#include <utility>

namespace Gpu::Vulkan
{
namespace
{

constexpr unsigned cSetsPerPool = 1024;

VkDescriptorPool CreatePool()
{
    constexpr VkDescriptorPoolSize cSizes[] = { { VK_DESCRIPTOR_TYPE_UNIFORM_BUFFER, 2 * cSetsPerPool },
        { VK_DESCRIPTOR_TYPE_SAMPLED_IMAGE, 4 * cSetsPerPool },
        { VK_DESCRIPTOR_TYPE_SAMPLER, 4 * cSetsPerPool }, { VK_DESCRIPTOR_TYPE_STORAGE_IMAGE, cSetsPerPool },
        { VK_DESCRIPTOR_TYPE_STORAGE_BUFFER, cSetsPerPool },
        { VK_DESCRIPTOR_TYPE_UNIFORM_TEXEL_BUFFER, cSetsPerPool },
        { VK_DESCRIPTOR_TYPE_STORAGE_TEXEL_BUFFER, cSetsPerPool } };
    const VkDescriptorPoolCreateInfo info{ .sType = VK_STRUCTURE_TYPE_DESCRIPTOR_POOL_CREATE_INFO,
        .maxSets = cSetsPerPool,
        .poolSizeCount = std::size( cSizes ),
        .pPoolSizes = cSizes };
    VkDescriptorPool pool = nullptr;
    Check( vkCreateDescriptorPool( GetContext().device, &info, nullptr, &pool ), "vkCreateDescriptorPool" );
    return pool;
}

} // namespace

/// Batches are used again with all that Vulkan has made for them.
struct Stream::Batch
{
    Batch()
    {
        const VkCommandPoolCreateInfo poolInfo{ .sType = VK_STRUCTURE_TYPE_COMMAND_POOL_CREATE_INFO,
            .flags = VK_COMMAND_POOL_CREATE_TRANSIENT_BIT,
            .queueFamilyIndex = GetContext().queueFamily };
        Check( vkCreateCommandPool( GetContext().device, &poolInfo, nullptr, &pool ), "vkCreateCommandPool" );
        const VkCommandBufferAllocateInfo info{ .sType = VK_STRUCTURE_TYPE_COMMAND_BUFFER_ALLOCATE_INFO,
            .commandPool = pool,
            .level = VK_COMMAND_BUFFER_LEVEL_PRIMARY,
            .commandBufferCount = 1 };
        Check(
            vkAllocateCommandBuffers( GetContext().device, &info, &commands ), "vkAllocateCommandBuffers" );
    }

    std::uint64_t number = 0;
    VkCommandPool pool = nullptr;
    VkCommandBuffer commands = nullptr;
    std::vector<VkDescriptorPool> descriptorPools;
    std::size_t usedPools = 0;
    std::vector<std::shared_ptr<const void>> kept;
};

Stream& GetStream()
{
    static Stream& s_stream = *new Stream; // never destroyed: queues may outlive main
    return s_stream;
}

void Stream::Open()
{
    if ( m_batch )
        return;
    if ( !m_timeline )
    {
        const VkSemaphoreTypeCreateInfo type{ .sType = VK_STRUCTURE_TYPE_SEMAPHORE_TYPE_CREATE_INFO,
            .semaphoreType = VK_SEMAPHORE_TYPE_TIMELINE };
        const VkSemaphoreCreateInfo info{ .sType = VK_STRUCTURE_TYPE_SEMAPHORE_CREATE_INFO, .pNext = &type };
        Check( vkCreateSemaphore( GetContext().device, &info, nullptr, &m_timeline ), "vkCreateSemaphore" );
    }
    Reclaim();
    if ( m_spare.empty() )
        m_batch = std::make_unique<Batch>();
    else
    {
        m_batch = std::move( m_spare.back() );
        m_spare.pop_back();
    }
    m_batch->number = m_open;
    m_commands = m_batch->commands;
    const VkCommandBufferBeginInfo info{ .sType = VK_STRUCTURE_TYPE_COMMAND_BUFFER_BEGIN_INFO,
        .flags = VK_COMMAND_BUFFER_USAGE_ONE_TIME_SUBMIT_BIT };
    Check( vkBeginCommandBuffer( m_commands, &info ), "vkBeginCommandBuffer" );
}

VkCommandBuffer Stream::Record()
{
    Open();
    EndRendering();
    return m_commands;
}

void Stream::BeginRendering( const VkRenderingInfo& info )
{
    vkCmdBeginRendering( Record(), &info );
    m_rendering = true;
}

void Stream::EndRendering()
{
    if ( !std::exchange( m_rendering, false ) )
        return;
    vkCmdEndRendering( m_commands );
    ++m_scope;
}

void Stream::BeginPhase()
{
    constexpr VkMemoryBarrier2 cBarrier{ .sType = VK_STRUCTURE_TYPE_MEMORY_BARRIER_2,
        .srcStageMask = VK_PIPELINE_STAGE_2_ALL_COMMANDS_BIT,
        .srcAccessMask = VK_ACCESS_2_MEMORY_WRITE_BIT,
        .dstStageMask = VK_PIPELINE_STAGE_2_ALL_COMMANDS_BIT,
        .dstAccessMask = VK_ACCESS_2_MEMORY_READ_BIT | VK_ACCESS_2_MEMORY_WRITE_BIT };
    const VkDependencyInfo info{
        .sType = VK_STRUCTURE_TYPE_DEPENDENCY_INFO, .memoryBarrierCount = 1, .pMemoryBarriers = &cBarrier };
    vkCmdPipelineBarrier2( Record(), &info );
    ++m_phase;
}

void Stream::Keep( std::shared_ptr<const void> object )
{
    Open();
    m_batch->kept.push_back( std::move( object ) );
}

VkDescriptorSet Stream::CreateSet( VkDescriptorSetLayout layout )
{
    Open();
    for ( ;; )
    {
        if ( m_batch->usedPools == 0 )
        {
            if ( m_batch->descriptorPools.empty() )
                m_batch->descriptorPools.push_back( CreatePool() );
            m_batch->usedPools = 1;
        }
        const VkDescriptorSetAllocateInfo info{ .sType = VK_STRUCTURE_TYPE_DESCRIPTOR_SET_ALLOCATE_INFO,
            .descriptorPool = m_batch->descriptorPools[m_batch->usedPools - 1],
            .descriptorSetCount = 1,
            .pSetLayouts = &layout };
        VkDescriptorSet set = nullptr;
        const VkResult result = vkAllocateDescriptorSets( GetContext().device, &info, &set );
        if ( result != VK_ERROR_OUT_OF_POOL_MEMORY && result != VK_ERROR_FRAGMENTED_POOL )
        {
            Check( result, "vkAllocateDescriptorSets" );
            return set;
        }
        if ( m_batch->usedPools++ == m_batch->descriptorPools.size() )
            m_batch->descriptorPools.push_back( CreatePool() );
    }
}

void Stream::Submit()
{
    if ( !m_batch )
        return;
    // The processor reads what was written once the batch is done.
    constexpr VkMemoryBarrier2 cBarrier{ .sType = VK_STRUCTURE_TYPE_MEMORY_BARRIER_2,
        .srcStageMask = VK_PIPELINE_STAGE_2_ALL_COMMANDS_BIT,
        .srcAccessMask = VK_ACCESS_2_MEMORY_WRITE_BIT,
        .dstStageMask = VK_PIPELINE_STAGE_2_HOST_BIT,
        .dstAccessMask = VK_ACCESS_2_HOST_READ_BIT };
    const VkDependencyInfo dependency{
        .sType = VK_STRUCTURE_TYPE_DEPENDENCY_INFO, .memoryBarrierCount = 1, .pMemoryBarriers = &cBarrier };
    vkCmdPipelineBarrier2( Record(), &dependency );
    Check( vkEndCommandBuffer( m_commands ), "vkEndCommandBuffer" );

    const VkCommandBufferSubmitInfo commands{
        .sType = VK_STRUCTURE_TYPE_COMMAND_BUFFER_SUBMIT_INFO, .commandBuffer = m_commands };
    const VkSemaphoreSubmitInfo done{ .sType = VK_STRUCTURE_TYPE_SEMAPHORE_SUBMIT_INFO,
        .semaphore = m_timeline,
        .value = m_open,
        .stageMask = VK_PIPELINE_STAGE_2_ALL_COMMANDS_BIT };
    const VkSubmitInfo2 info{ .sType = VK_STRUCTURE_TYPE_SUBMIT_INFO_2,
        .commandBufferInfoCount = 1,
        .pCommandBufferInfos = &commands,
        .signalSemaphoreInfoCount = 1,
        .pSignalSemaphoreInfos = &done };
    Check( vkQueueSubmit2( GetContext().queue, 1, &info, nullptr ), "vkQueueSubmit2" );
    m_pending.push_back( std::move( m_batch ) );
    m_commands = nullptr;
    ++m_open;
    ++m_scope;
}

void Stream::SubmitIfIdle()
{
    if ( IsDone( m_open - 1 ) )
        Submit();
}

std::uint64_t Stream::ReadDone() const
{
    std::uint64_t done = 0;
    if ( m_timeline )
        vkGetSemaphoreCounterValue( GetContext().device, m_timeline, &done );
    m_done = done;
    return done;
}

void Stream::Wait( std::uint64_t batch )
{
    if ( IsDone( batch ) )
        return;
    {
        const std::lock_guard lock( mutex );
        if ( batch == m_open )
            Submit();
    }
    const VkSemaphoreWaitInfo info{ .sType = VK_STRUCTURE_TYPE_SEMAPHORE_WAIT_INFO,
        .semaphoreCount = 1,
        .pSemaphores = &m_timeline,
        .pValues = &batch };
    Check( vkWaitSemaphores( GetContext().device, &info, UINT64_MAX ), "vkWaitSemaphores" );
    const std::lock_guard lock( mutex );
    Reclaim();
}

void Stream::Reclaim()
{
    const std::uint64_t done = ReadDone();
    while ( !m_pending.empty() && m_pending.front()->number <= done )
    {
        std::unique_ptr<Batch> batch = std::move( m_pending.front() );
        m_pending.erase( m_pending.begin() );
        batch->kept.clear();
        for ( const VkDescriptorPool pool : batch->descriptorPools )
            vkResetDescriptorPool( GetContext().device, pool, 0 );
        batch->usedPools = 0;
        vkResetCommandPool( GetContext().device, batch->pool, 0 );
        m_spare.push_back( std::move( batch ) );
    }
}

} // namespace Gpu::Vulkan
