#include <platform/dxgi/Faces.h>
#include <platform/win32/Host.h>

namespace Dxgi
{
namespace
{

class SwapChain final : public Object<IDXGISwapChain3, IDXGISwapChain1, IDXGISwapChain>
{
public:
    SwapChain( ComPtr<IPresenter> presenter, const DXGI_SWAP_CHAIN_DESC& description )
        : m_presenter( std::move( presenter ) )
        , m_device( m_presenter->GetQueue().GetDevice() )
        , m_description( description )
    {
    }

    ~SwapChain() override
    {
        if ( IsFullscreen() )
            m_device.Complain( "A swap chain was released in the fullscreen state" );
    }

    HRESULT Present( UINT syncInterval, UINT flags ) override
    {
        if ( const HRESULT failure = m_device.Enter( __func__ ) )
            return failure;
        if ( flags & DXGI_PRESENT_ALLOW_TEARING &&
             ( syncInterval != 0 || IsFullscreen() ||
                 !( m_description.Flags & DXGI_SWAP_CHAIN_FLAG_ALLOW_TEARING ) ) )
            return Refuse( "Present: tearing is not allowed now" );

        if ( !m_spareList || m_spareList->submissions > 0 )
            m_spareList = std::make_shared<Gpu::CommandList>();
        m_spareList->Clear();
        m_spareList->Add( Gpu::Commands::Present{ m_buffers[m_current].id, m_description.OutputWindow,
            syncInterval, ( flags & DXGI_PRESENT_ALLOW_TEARING ) != 0 } );
        m_presenter->GetQueue().Submit( { &m_spareList, 1 } );
        m_current = ( m_current + 1 ) % UINT( m_buffers.size() );
        ++m_device.card.presents;
        m_device.card.lastSyncInterval = syncInterval;
        m_device.card.lastPresentFlags = flags;
        return S_OK;
    }

    HRESULT GetBuffer( UINT index, REFIID iid, void** buffer ) override
    {
        if ( const HRESULT failure = m_device.Enter( __func__ ) )
            return failure;
        return index < m_buffers.size() ? m_buffers[index].face->QueryInterface( iid, buffer )
                                        : DXGI_ERROR_INVALID_CALL;
    }

    HRESULT ResizeBuffers( UINT count, UINT width, UINT height, DXGI_FORMAT format, UINT flags ) override
    {
        if ( const HRESULT failure =
                 m_device.Enter( m_buffers.empty() ? "CreateSwapChain" : "ResizeBuffers" ) )
            return failure;
        for ( const Buffer& buffer : m_buffers )
        {
            buffer.face->AddRef();
            if ( buffer.face->Release() > 1 )
                return Refuse( "ResizeBuffers: somebody still holds a back buffer" );
        }
        Win32::RECT area;
        if ( !Win32::GetClientRect( m_description.OutputWindow, &area ) && m_buffers.empty() )
            return Refuse( "A swap chain needs a window" );

        DXGI_MODE_DESC mode = m_description.BufferDesc;
        mode.Width = width ? width : UINT( std::max( area.right, 1 ) );
        mode.Height = height ? height : UINT( std::max( area.bottom, 1 ) );
        mode.Format = format == DXGI_FORMAT_UNKNOWN ? mode.Format : format;
        const Gpu::ResourceDesc texture{
            Gpu::Shape::Texture2D, Gpu::Heap::Card, mode.Format, mode.Width, mode.Height };
        count = count ? count : m_description.BufferCount;
        if ( !texture.IsValid() || !Gpu::HasColours( mode.Format ) || count == 0 )
            return Refuse( "A swap chain cannot have such buffers" );

        // Direct3D 11 sees one buffer, whatever their number.
        std::vector<Buffer> buffers( m_device.rules == Gpu::Device::CallerKeepsOrder ? count : 1 );
        for ( Buffer& buffer : buffers )
        {
            const auto resource = m_device.CreateResource( texture );
            if ( !resource )
                return E_OUTOFMEMORY;
            m_device.SetName( *resource, "back buffer" );
            buffer = { resource->id, m_presenter->WrapBackBuffer( resource, m_description.BufferUsage ) };
        }
        m_buffers = std::move( buffers );
        m_current = 0;
        m_description.BufferDesc = mode;
        m_description.BufferCount = count;
        m_description.Flags = flags;
        return S_OK;
    }

    HRESULT GetDesc( DXGI_SWAP_CHAIN_DESC* description ) override
    {
        IsFullscreen();
        *description = m_description;
        return S_OK;
    }

    HRESULT SetFullscreenState( BOOL fullscreen, IDXGIOutput* ) override
    {
        if ( const HRESULT failure = m_device.Enter( __func__ ) )
            return failure;
        if ( fullscreen && ( !HasFocus() || m_device.card.outputs.empty() ) )
            return DXGI_ERROR_NOT_CURRENTLY_AVAILABLE;
        m_description.Windowed = !fullscreen;
        return S_OK;
    }

    HRESULT GetFullscreenState( BOOL* fullscreen, IDXGIOutput** output ) override
    {
        *fullscreen = IsFullscreen();
        if ( output )
            *output = nullptr;
        return output && *fullscreen ? GetContainingOutput( output ) : S_OK;
    }

    /// The one with the window's middle, or else the first.
    HRESULT GetContainingOutput( IDXGIOutput** output ) override
    {
        Win32::WINDOWINFO window;
        Win32::GetWindowInfo( m_description.OutputWindow, &window );
        const int x = ( window.rcWindow.left + window.rcWindow.right ) / 2;
        const int y = ( window.rcWindow.top + window.rcWindow.bottom ) / 2;
        Gpu::Output* found = nullptr;
        for ( Gpu::Output& candidate : m_device.card.outputs )
        {
            Win32::MONITORINFOEXW monitor;
            Win32::GetMonitorInfoW( Win32::GetMonitorHandle( candidate.monitor ), &monitor );
            const Win32::RECT& area = monitor.rcMonitor;
            if ( !found || ( x >= area.left && x < area.right && y >= area.top && y < area.bottom ) )
                found = &candidate;
        }
        *output = found ? CreateOutput( *found ).Detach() : nullptr;
        return found ? S_OK : DXGI_ERROR_UNSUPPORTED;
    }

    UINT GetCurrentBackBufferIndex() override { return m_current; }

private:
    struct Buffer
    {
        Gpu::ResourceId id = 0;
        ComPtr<IUnknown> face;
    };

    bool HasFocus() const
    {
        Win32::Host& host = Win32::GetHost();
        const std::lock_guard lock( host.mutex );
        return host.focus == m_description.OutputWindow;
    }

    bool IsFullscreen()
    {
        m_description.Windowed |= !HasFocus() || m_device.card.lost;
        return !m_description.Windowed;
    }

    HRESULT Refuse( const std::string& reason )
    {
        m_device.Complain( reason );
        return DXGI_ERROR_INVALID_CALL;
    }

    const ComPtr<IPresenter> m_presenter;
    Gpu::Device& m_device;
    DXGI_SWAP_CHAIN_DESC m_description;
    std::vector<Buffer> m_buffers;
    UINT m_current = 0;
    std::shared_ptr<Gpu::CommandList> m_spareList;
};

} // namespace

HRESULT CreateSwapChain( IUnknown* device, const DXGI_SWAP_CHAIN_DESC& description, REFIID iid, void** chain )
{
    ComPtr<IPresenter> presenter;
    if ( !device || FAILED( device->QueryInterface( IID_PPV_ARGS( &presenter ) ) ) )
        return DXGI_ERROR_INVALID_CALL;
    const auto made = Com::Make<SwapChain>( presenter, description );
    const DXGI_MODE_DESC& mode = description.BufferDesc;
    const HRESULT result = made->ResizeBuffers(
        description.BufferCount, mode.Width, mode.Height, mode.Format, description.Flags );
    return FAILED( result ) ? result : made->QueryInterface( iid, chain );
}

} // namespace Dxgi
