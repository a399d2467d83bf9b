#pragma once

#include <map>
#include <mutex>
#include <span>
#include <thread>
#include <unordered_map>

#include <platform/gpu/Card.h>
#include <platform/gpu/Pipeline.h>

namespace Gpu
{

/// The resources and pipelines that one program has on a card. A face makes it with `make_shared`; any thread
/// may call it.
class Device : public std::enable_shared_from_this<Device>
{
public:
    /// Who has to see that resources are in the right state and that every register in use is filled.
    enum Rules
    {
        DriverKeepsOrder, ///< Direct3D 11
        CallerKeepsOrder  ///< Direct3D 12
    };

    struct Message
    {
        std::string text;
        std::thread::id thread;
    };

    Device( Card& card, Rules rules )
        : card( card )
        , rules( rules )
    {
    }

    /// Null when there is no memory. The card loses the resource with the last pointer to it.
    std::shared_ptr<Resource> CreateResource( const ResourceDesc& description, std::uint32_t state = Common );
    void SetName( Resource& resource, std::string name );
    void SetResident( Resource& resource, bool resident );

    PipelineId AddPipeline( Pipeline pipeline );
    void RemovePipeline( PipelineId id );

    /// What a call of that function has to answer: 0, that the card is lost, or a failure that a test asked for.
    std::int32_t Enter( std::string_view function );

    /// Tells the machine, and keeps the text for the face's queue of messages.
    void Complain( const std::string& text );
    std::vector<Message> GetMessages();
    /// All, or those of one thread.
    void ClearMessages( std::thread::id thread = {} );

    Card& card;
    const Rules rules;

private:
    friend class Access;

    void Forget( const Resource& resource );
    std::atomic<std::uint64_t>& GetUsage( const Resource& resource );

    std::mutex m_mutex; ///< held while lists run
    std::unordered_map<ResourceId, Resource*> m_resources;
    std::map<Address, Resource*> m_buffers;
    std::unordered_map<PipelineId, std::shared_ptr<const Pipeline>> m_pipelines;

    std::mutex m_messageMutex;
    std::vector<Message> m_messages;
};

} // namespace Gpu
