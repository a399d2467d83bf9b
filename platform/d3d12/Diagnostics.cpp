#include <platform/d3d12/Diagnostics.h>

#include <cstring>

#include <platform/d3d12/Refusals.h>

namespace D3D12
{
namespace
{

using Gpu::GetMachine;

class Debug final : public Com::Object<ID3D12Debug>
{
public:
    void EnableDebugLayer() override { GetMachine().debugLayer = true; }

    HRESULT QueryInterface( REFIID iid, void** object ) override;
};

class Debug1 final : public Com::Object<ID3D12Debug1>
{
public:
    void EnableDebugLayer() override { GetMachine().debugLayer = true; }

    void SetEnableGPUBasedValidation( BOOL enable ) override { GetMachine().gpuValidation = enable; }

    void SetEnableSynchronizedCommandQueueValidation( BOOL ) override { Refuse( __func__ ); }
};

HRESULT Debug::QueryInterface( REFIID iid, void** object )
{
    return iid == __uuidof( ID3D12Debug1 ) ? Com::Create<Debug1>( iid, object )
                                           : Object::QueryInterface( iid, object );
}

class RemovedDataSettings final : public Com::Object<ID3D12DeviceRemovedExtendedDataSettings>
{
public:
    void SetAutoBreadcrumbsEnablement( D3D12_DRED_ENABLEMENT value ) override
    {
        GetMachine().breadcrumbs = value == D3D12_DRED_ENABLEMENT_FORCED_ON;
    }

    void SetPageFaultEnablement( D3D12_DRED_ENABLEMENT ) override {}

    void SetWatsonDumpEnablement( D3D12_DRED_ENABLEMENT ) override { Refuse( __func__ ); }
};

/// It never breaks, and has nothing that a filter would take out.
class InfoQueue final : public RefusingInfoQueue
{
public:
    explicit InfoQueue( const Parent& parent )
        : m_parent( parent )
    {
    }

    UINT64 GetNumStoredMessages() override { return m_parent.gpu.GetMessages().size(); }

    void ClearStoredMessages() override { m_parent.gpu.ClearMessages(); }

    HRESULT SetBreakOnSeverity( D3D12_MESSAGE_SEVERITY, BOOL ) override { return S_OK; }

    HRESULT PushStorageFilter( D3D12_INFO_QUEUE_FILTER* ) override
    {
        return GetMachine().TakeFailure( __func__ );
    }

    HRESULT GetMessage( UINT64 index, D3D12_MESSAGE* message, SIZE_T* size ) override
    {
        const auto messages = m_parent.gpu.GetMessages();
        if ( index >= messages.size() )
            return E_INVALIDARG;
        const std::string& text = messages[index].text;
        const SIZE_T room = std::exchange( *size, sizeof( D3D12_MESSAGE ) + text.size() + 1 );
        if ( !message )
            return S_FALSE;
        if ( room < *size )
            return E_INVALIDARG;
        *message = { D3D12_MESSAGE_CATEGORY_EXECUTION, D3D12_MESSAGE_SEVERITY_ERROR, D3D12_MESSAGE_ID_UNKNOWN,
            std::strcpy( reinterpret_cast<char*>( message + 1 ), text.c_str() ), text.size() + 1 };
        return S_OK;
    }

private:
    const Parent m_parent;
};

class RemovedData final : public Com::Object<ID3D12DeviceRemovedExtendedData>
{
public:
    explicit RemovedData( const Gpu::Card& card )
        : m_card( card )
    {
    }

    HRESULT GetAutoBreadcrumbsOutput( D3D12_DRED_AUTO_BREADCRUMBS_OUTPUT* output ) override
    {
        *output = {};
        for ( auto list = m_card.crash.lists.rbegin(); list != m_card.crash.lists.rend(); ++list )
        {
            auto& history = m_histories.emplace_back();
            for ( const int operation : list->operations )
                history.push_back( D3D12_AUTO_BREADCRUMB_OP( operation ) );
            output->pHeadAutoBreadcrumbNode = &m_lists.emplace_back(
                D3D12_AUTO_BREADCRUMB_NODE{ .pCommandListDebugNameW = GetName( list->listName ),
                    .pCommandQueueDebugNameW = GetName( list->queueName ),
                    .BreadcrumbCount = UINT32( history.size() ),
                    .pLastBreadcrumbValue = &list->completed,
                    .pCommandHistory = history.data(),
                    .pNext = output->pHeadAutoBreadcrumbNode } );
        }
        return m_card.lost ? S_OK : DXGI_ERROR_NOT_CURRENTLY_AVAILABLE;
    }

    HRESULT GetPageFaultAllocationOutput( D3D12_DRED_PAGE_FAULT_OUTPUT* output ) override
    {
        *output = { m_card.crash.faultAddress, Link( m_card.crash.existing ), Link( m_card.crash.freed ) };
        return m_card.lost && output->PageFaultVA ? S_OK : DXGI_ERROR_NOT_CURRENTLY_AVAILABLE;
    }

private:
    static const wchar_t* GetName( const std::wstring& name )
    {
        return name.empty() ? nullptr : name.c_str();
    }

    const D3D12_DRED_ALLOCATION_NODE* Link( const std::vector<Gpu::Crash::Allocation>& allocations )
    {
        const D3D12_DRED_ALLOCATION_NODE* head = nullptr;
        for ( auto allocation = allocations.rbegin(); allocation != allocations.rend(); ++allocation )
            head = &m_allocations.emplace_back(
                nullptr, GetName( allocation->name ), D3D12_DRED_ALLOCATION_TYPE( allocation->type ), head );
        return head;
    }

    const Gpu::Card& m_card;
    std::deque<std::vector<D3D12_AUTO_BREADCRUMB_OP>> m_histories;
    std::deque<D3D12_AUTO_BREADCRUMB_NODE> m_lists;
    std::deque<D3D12_DRED_ALLOCATION_NODE> m_allocations;
};

} // namespace

HRESULT CreateInfoQueue( const Parent& parent, REFIID iid, void** queue )
{
    return Com::Create<InfoQueue>( iid, queue, parent );
}

HRESULT CreateRemovedData( const Parent& parent, REFIID iid, void** data )
{
    return Com::Create<RemovedData>( iid, data, parent.gpu.card );
}

} // namespace D3D12

HRESULT D3D12GetDebugInterface( REFIID iid, void** object )
{
    if ( iid == __uuidof( ID3D12DeviceRemovedExtendedDataSettings ) )
        return Com::Create<D3D12::RemovedDataSettings>( iid, object );
    return Gpu::GetMachine().debugLayerInstalled ? Com::Create<D3D12::Debug>( iid, object )
                                                 : DXGI_ERROR_SDK_COMPONENT_MISSING;
}
