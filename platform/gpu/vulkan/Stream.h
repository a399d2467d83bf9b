#pragma once

#include <atomic>
#include <cstdint>
#include <functional>
#include <memory>
#include <mutex>
#include <vector>

#include <platform/gpu/vulkan/Context.h>

namespace Gpu::Vulkan
{

/// Memory that Vulkan's commands use, with what the stream knows of that.
struct Used
{
    // Numbers of batches; 0: never.
    std::uint64_t lastRead = 0;
    std::uint64_t lastWrite = 0;
    // Numbers of phases.
    std::uint64_t readPhase = 0;
    std::uint64_t writePhase = 0;
};

/// All that Vulkan is told, in one order for all queues of all cards, whose lists are translated one at a time. It
/// goes off in batches, numbered from 1 on. Between its phases everybody waits for what was written.
class Stream
{
public:
    /// Commands go here, outside of any rendering.
    VkCommandBuffer Record();

    /// For those who draw, who call BeginRendering first.
    VkCommandBuffer GetCommands() const { return m_commands; }

    void BeginRendering( const VkRenderingInfo& info );

    /// Changes whenever a rendering ends: what was bound then is forgotten.
    std::uint64_t GetScope() const { return m_scope; }

    bool IsRendering() const { return m_rendering; }

    // A command that uses memory asks first whether it conflicts with others of this phase, for all that it uses;
    // begins a new one if so; and then notes each use. Objects live until the batch is done.

    bool Conflicts( const Used& used, bool writes ) const
    {
        return used.writePhase == m_phase || ( writes && used.readPhase == m_phase );
    }

    void BeginPhase();

    template<class Object>
    void Note( const std::shared_ptr<Object>& object, bool writes )
    {
        Used& used = object->used;
        if ( used.lastRead != m_open && used.lastWrite != m_open )
            Keep( object );
        ++m_count;
        ( writes ? used.lastWrite : used.lastRead ) = m_open;
        ( writes ? used.writePhase : used.readPhase ) = m_phase;
    }

    /// Keeps an object until the open batch is done.
    void Keep( std::shared_ptr<const void> object );

    VkDescriptorSet CreateSet( VkDescriptorSetLayout layout );

    /// The batch that gets the next command.
    std::uint64_t GetOpen() const { return m_open; }

    /// The last batch that has commands; 0: none.
    std::uint64_t GetNewest() const { return m_batch ? m_open : m_open - 1; }

    /// It rises with each use of memory.
    std::uint64_t CountCommands() const { return m_count; }

    /// Hands over what there is.
    void Submit();
    /// Submit, if Vulkan has nothing to do.
    void SubmitIfIdle();

    bool IsDone( std::uint64_t batch ) const { return batch <= m_done || batch <= ReadDone(); }

    /// Nobody reads or writes it; or at least nobody writes it.
    bool IsIdle( const Used& used ) const { return IsDone( used.lastRead ) && IsDone( used.lastWrite ); }

    bool IsReadable( const Used& used ) const { return IsDone( used.lastWrite ); }

    /// Any thread may wait, without the lock.
    void Wait( std::uint64_t batch );

    /// Held while lists are translated.
    std::recursive_mutex mutex;

private:
    struct Batch;

    void Open();
    void EndRendering();
    std::uint64_t ReadDone() const;
    void Reclaim();

    VkSemaphore m_timeline = nullptr;
    std::vector<std::unique_ptr<Batch>> m_pending;
    std::vector<std::unique_ptr<Batch>> m_spare;
    std::unique_ptr<Batch> m_batch;
    VkCommandBuffer m_commands = nullptr;
    std::uint64_t m_open = 1;
    std::uint64_t m_count = 0;
    std::uint64_t m_phase = 1;
    std::uint64_t m_scope = 1;
    bool m_rendering = false;
    mutable std::atomic<std::uint64_t> m_done = 0;
};

Stream& GetStream();

} // namespace Gpu::Vulkan
