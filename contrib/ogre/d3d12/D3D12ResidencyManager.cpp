#include <contrib/ogre/d3d12/D3D12ResidencyManager.h>

#include <algorithm>

#include <contrib/ogre/d3d12/D3D12Result.h>
#include <contrib/ogre/d3d12/D3D12Settings.h>
#include <vorl/perf/ProfilerScope.h>
#include <vorl/report/Message.h>
#include <vorl/report/Report.h>

namespace Ogre
{
namespace
{

using namespace std::chrono_literals;
using std::chrono::milliseconds;
using Vorl::LogWithLocation;
using Vorl::Message;

constexpr milliseconds cLogInterval = 15s;

// Eviction begins above this share of the budget, and goes on down to that one.
constexpr double cPressureThreshold = 0.8;
constexpr double cEvictionTarget = 0.7;

// For so many milliseconds a texture must not have been used: at the threshold, and when the budget is spent.
constexpr float cIdleAtThreshold = 1000;
constexpr float cIdleAtBudget = 60000;

double getPressure( UINT64 usage, UINT64 budget )
{
    return usage >= budget ? 1 : double( usage ) / double( budget );
}

double toMegabytes( UINT64 bytes )
{
    return double( bytes ) / ( 1 << 20 );
}

} // namespace

D3D12ResidencyManager::D3D12ResidencyManager( ID3D12Device& device, IDXGIAdapter1& adapter )
    : m_device( device )
    , m_clock(
          [] {
              return std::chrono::duration_cast<milliseconds>(
                  std::chrono::steady_clock::now().time_since_epoch() );
          } )
{
    checkHResult( adapter.QueryInterface( IID_PPV_ARGS( &m_adapter ) ) );
    logMemoryInfo();
}

void D3D12ResidencyManager::setClock( Clock clock )
{
    const std::lock_guard lock( m_mutex );
    m_clock = std::move( clock );
    m_lastLog.reset();
}

void D3D12ResidencyManager::addResource( D3D12Resource& texture )
{
    const D3D12_RESOURCE_DESC description = texture.get()->GetDesc();
    const std::lock_guard lock( m_mutex );
    if ( texture.residency.tracked )
        VORL_ABORT( "it == m_residencyVec.end()" );
    texture.residency = {
        true, false, m_device.GetResourceAllocationInfo( 0, 1, &description ).SizeInBytes, m_clock() };
    m_residencyVec.push_back( &texture );
}

void D3D12ResidencyManager::removeResource( D3D12Resource& texture )
{
    const std::lock_guard lock( m_mutex );
    if ( std::exchange( texture.residency.tracked, false ) )
        m_residencyVec.erase( std::ranges::find( m_residencyVec, &texture ) );
}

void D3D12ResidencyManager::updateResourceResidency(
    std::span<D3D12Resource* const> used, UINT64 fenceValue, UINT64 completedValue )
{
    const Vorl::ProfilerScope zone( "UpdateResourceResidency" );
    const std::lock_guard lock( m_mutex );
    const milliseconds now = m_clock();
    if ( !m_lastLog || now - *m_lastLog > cLogInterval )
    {
        logMemoryInfo();
        m_lastLog = now;
    }

    // What was evicted comes back also when the manager has been switched off since.
    m_toRestore.clear();
    UINT64 needed = 0;
    for ( D3D12Resource* resource : used )
    {
        resource->lastFenceValue = fenceValue;
        resource->residency.lastUse = now;
        if ( std::exchange( resource->residency.evicted, false ) )
        {
            m_toRestore.push_back( resource->get() );
            needed += resource->residency.size;
        }
    }

    if ( !g_d3d12DisableResidencyManager.Get() )
    {
        evictStale( now, completedValue );
        if ( !m_toRestore.empty() )
            makeRoom( needed, completedValue );
    }
    if ( !m_toRestore.empty() )
    {
        const Vorl::ProfilerScope restoring( "MakeResident" );
        checkHResult( m_device.MakeResident( UINT( m_toRestore.size() ), m_toRestore.data() ) );
    }
}

void D3D12ResidencyManager::evictStale( milliseconds now, UINT64 completedValue )
{
    DXGI_QUERY_VIDEO_MEMORY_INFO memory = getMemoryInfo( DXGI_MEMORY_SEGMENT_GROUP_LOCAL );
    const double pressure = getPressure( memory.CurrentUsage, memory.Budget );
    if ( pressure <= cPressureThreshold )
        return;

    const auto share = float( ( pressure - cPressureThreshold ) / ( 1 - cPressureThreshold ) );
    const milliseconds idle( int( ( 1 - share ) * cIdleAtThreshold ) + int( share * cIdleAtBudget ) );
    std::ranges::sort(
        m_residencyVec, {}, []( const D3D12Resource* texture ) { return texture->residency.lastUse; } );
    for ( D3D12Resource* texture : m_residencyVec )
    {
        if ( now - texture->residency.lastUse <= idle ||
             getPressure( memory.CurrentUsage, memory.Budget ) < cEvictionTarget )
            break;
        if ( chooseForEviction( *texture, completedValue ) )
            memory.CurrentUsage -= std::min( memory.CurrentUsage, texture->residency.size );
    }
    evict();
}

void D3D12ResidencyManager::makeRoom( UINT64 needed, UINT64 completedValue )
{
    const DXGI_QUERY_VIDEO_MEMORY_INFO local = getMemoryInfo( DXGI_MEMORY_SEGMENT_GROUP_LOCAL );
    const DXGI_QUERY_VIDEO_MEMORY_INFO other = getMemoryInfo( DXGI_MEMORY_SEGMENT_GROUP_NON_LOCAL );
    if ( local.CurrentUsage + other.CurrentUsage + needed <= local.Budget + other.Budget )
        return;
    for ( D3D12Resource* texture : m_residencyVec )
        chooseForEviction( *texture, completedValue );
    if ( !m_toEvict.empty() && Vorl::IsLoggingEnabled() )
        LogWithLocation( "Force-Evict request" );
    evict();
}

bool D3D12ResidencyManager::chooseForEviction( D3D12Resource& texture, UINT64 completedValue )
{
    if ( texture.residency.evicted || texture.lastFenceValue > completedValue )
        return false;
    texture.residency.evicted = true;
    m_toEvict.push_back( texture.get() );
    return true;
}

void D3D12ResidencyManager::evict()
{
    if ( m_toEvict.empty() )
        return;
    const Vorl::ProfilerScope zone( "Evict" );
    const HRESULT result = m_device.Evict( UINT( m_toEvict.size() ), m_toEvict.data() );
    m_toEvict.clear();
    checkHResult( result );
}

DXGI_QUERY_VIDEO_MEMORY_INFO D3D12ResidencyManager::getMemoryInfo( DXGI_MEMORY_SEGMENT_GROUP group ) const
{
    DXGI_QUERY_VIDEO_MEMORY_INFO info;
    checkHResult( m_adapter->QueryVideoMemoryInfo( 0, group, &info ) );
    return info;
}

void D3D12ResidencyManager::logMemoryInfo() const
{
    for ( const bool local : { true, false } )
    {
        const auto info =
            getMemoryInfo( local ? DXGI_MEMORY_SEGMENT_GROUP_LOCAL : DXGI_MEMORY_SEGMENT_GROUP_NON_LOCAL );
        if ( !Vorl::IsLoggingEnabled() )
            continue;
        LogWithLocation( Message( local ? "Local" : "Non-Local", " Memory Info (",
            getPressure( info.CurrentUsage, info.Budget ) * 100, "%)" ) );
        LogWithLocation( Message( toMegabytes( info.Budget ), "MB (budget)" ) );
        LogWithLocation( Message( toMegabytes( info.CurrentUsage ), local ? "MB usage)" : "MB (usage)" ) );
        LogWithLocation( Message( toMegabytes( info.CurrentReservation ), "MB (reserved)" ) );
        LogWithLocation(
            Message( toMegabytes( info.AvailableForReservation ), "MB (available for reserve)" ) );
    }
}

} // namespace Ogre
