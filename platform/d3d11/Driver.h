#pragma once

#include <deque>
#include <functional>

#include <platform/d3d11/D3D11.h>
#include <platform/dxgi/Faces.h>

namespace D3D11
{

/// A shader, an input layout or a state: what it adds to the pipeline of a draw.
using PipelinePart = std::function<void( Gpu::Pipeline& )>;

/// The parts that are bound, by their kind; null where none is.
struct PipelineParts
{
    enum Kind
    {
        Layout = Gpu::cStageCount, ///< after the shaders of all stages
        Blend,
        DepthStencil,
        Rasterizer,
        Count
    };

    auto operator<=>( const PipelineParts& ) const = default;

    std::array<const PipelinePart*, Count> parts{};
};

/// What a device and all that it has made share: the card's queue, and the order that Direct3D 11 keeps for its
/// callers. Any thread may call it.
class Driver
{
public:
    explicit Driver( Gpu::Card& card );
    /// Waits for the card.
    ~Driver();

    /// Answers the value to wait for. It waits itself when the card is too far behind.
    std::uint64_t Submit( const std::shared_ptr<Gpu::CommandList>& list );

    /// The value that stands for all that has been submitted, by a swap chain too.
    std::uint64_t Mark();

    void Wait( std::uint64_t value ) { m_fence->Wait( value ); }

    bool Poll( std::uint64_t value ) { return m_fence->Poll( value ); }

    bool IsDone( std::uint64_t value ) const { return m_fence->GetValue() >= value; }

    /// Keeps something until the card is done with all that has been submitted.
    void Retire( std::shared_ptr<const void> object );
    /// Lets go of what was retired and is done with.
    void Sweep();

    /// An empty list; one that has run, where there is such.
    std::shared_ptr<Gpu::CommandList> TakeList();
    void GiveBack( std::shared_ptr<Gpu::CommandList> list );

    Gpu::PipelineId FindPipeline( const PipelineParts& parts );
    void ForgetPipelinesWith( const PipelinePart& part );

    /// Complains of a call's arguments.
    HRESULT Reject( const std::string& reason ) const;

    const std::shared_ptr<Gpu::Device> gpu;
    Gpu::Queue queue;

private:
    const std::shared_ptr<Gpu::Fence> m_fence;

    std::mutex m_mutex;
    std::uint64_t m_lastValue = 0;
    std::deque<std::pair<std::uint64_t, std::shared_ptr<const void>>> m_retired;
    std::vector<std::shared_ptr<Gpu::CommandList>> m_spareLists;

    std::mutex m_pipelineMutex;
    std::map<PipelineParts, std::shared_ptr<const Gpu::PipelineId>> m_pipelines;
};

} // namespace D3D11
