#pragma once

#include <functional>
#include <mutex>
#include <optional>
#include <span>

#include <contrib/ogre/d3d12/D3D12Resource.h>
#include <platform/dxgi/Dxgi.h>

namespace Ogre
{

/// Takes textures that have not been used for a while off the card when its memory runs short, and brings them back
/// before a submission needs them. Any thread may call it.
class D3D12ResidencyManager
{
public:
    using Clock = std::function<std::chrono::milliseconds()>;

    D3D12ResidencyManager( ID3D12Device& device, IDXGIAdapter1& adapter );

    void addResource( D3D12Resource& texture );
    /// Nothing happens for what is not tracked.
    void removeResource( D3D12Resource& texture );

    /// Before the submission that gets `fenceValue`, with all that it uses.
    void updateResourceResidency(
        std::span<D3D12Resource* const> used, UINT64 fenceValue, UINT64 completedValue );

    void logMemoryInfo() const;

    /// In place of the system's, for those who cannot wait a minute.
    void setClock( Clock clock );

private:
    DXGI_QUERY_VIDEO_MEMORY_INFO getMemoryInfo( DXGI_MEMORY_SEGMENT_GROUP group ) const;
    void evictStale( std::chrono::milliseconds now, UINT64 completedValue );
    void makeRoom( UINT64 needed, UINT64 completedValue );
    /// Puts it on the list for `evict` unless it is gone already or the card may be using it.
    bool chooseForEviction( D3D12Resource& texture, UINT64 completedValue );
    void evict();

    ID3D12Device& m_device;
    ComPtr<IDXGIAdapter3> m_adapter;

    std::mutex m_mutex;
    Clock m_clock;
    std::optional<std::chrono::milliseconds> m_lastLog;
    Vorl::Vector<D3D12Resource*> m_residencyVec;
    Vorl::Vector<ID3D12Pageable*> m_toEvict;
    Vorl::Vector<ID3D12Pageable*> m_toRestore;
};

} // namespace Ogre
