#pragma once

#include <platform/gpu/Device.h>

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
    /// The bytes at an address, for use in that state; null when there are none.
    std::byte* UseBytes( Address address, std::uint64_t size, std::uint32_t state, std::string_view purpose );

    void Transition( ResourceId id, std::uint32_t before, std::uint32_t after );

    void Complain( std::string_view purpose, const std::string& text );

    bool IsStrict() const { return m_device.rules == Device::CallerKeepsOrder; }

    Card& GetCard() const { return m_device.card; }

private:
    Device& m_device;
    const std::lock_guard<std::mutex> m_lock;
    const bool m_onCopyQueue;
    std::vector<Resource*> m_changed;
};

} // namespace Gpu
