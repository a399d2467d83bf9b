#pragma once

#include <functional>

#include <platform/gpu/Device.h>
#include <platform/gpu/vulkan/Stream.h>

namespace Gpu
{

/// How one submission reaches the resources of a device, which stay as they are meanwhile. It complains of
/// what is gone, evicted or in the wrong state; `purpose` tells for what it was wanted.
class Access
{
public:
    Access( Device& device, bool onCopyQueue );
    /// Lets those states decay that do not outlast a submission.
    ~Access();

    /// Null when it is gone.
    Resource* Find( ResourceId id, std::string_view purpose );
    /// The buffer that has all these bytes; null when there is none.
    Resource* FindAt( Address address, std::uint64_t size, std::string_view purpose );
    std::shared_ptr<const Pipeline> FindPipeline( PipelineId id );

    /// Checks that the resource, if any, can be used in that state, and answers it.
    Resource* Use( Resource* resource, std::uint32_t state, std::string_view purpose );
    /// The bytes at an address, for use in that state; null when there are none. It waits for what Vulkan does with
    /// them.
    std::byte* UseBytes( Address address, std::uint64_t size, std::uint32_t state, std::string_view purpose );
    /// Those of a buffer, for reading.
    static const std::byte* ReadBytes( const Resource& buffer, Address address );

    void Transition( ResourceId id, std::uint32_t before, std::uint32_t after );

    void Complain( std::string_view purpose, const std::string& text );

    /// For what needs the results of the submission: the function is called once it is done.
    void CallWhenDone( std::function<void()> function ) { m_calls.push_back( std::move( function ) ); }

    /// On a copy queue, lets others in while a function works on memory that it holds itself. Pointers to resources
    /// end there.
    void CallUnlocked( const std::function<void()>& function );

    std::vector<std::function<void()>> TakeCalls() { return std::move( m_calls ); }

    bool IsStrict() const { return m_device.rules == Device::CallerKeepsOrder; }

    Card& GetCard() const { return m_device.card; }

private:
    Device& m_device;
    std::unique_lock<std::mutex> m_lock;
    std::unique_lock<std::recursive_mutex> m_streamLock{ Vulkan::GetStream().mutex };
    const bool m_onCopyQueue;
    std::vector<Resource*> m_changed;
    std::vector<std::function<void()>> m_calls;
};

} // namespace Gpu
