#include <algorithm>
#include <cstdlib>

#include <platform/dxgi/Faces.h>

namespace Dxgi
{
namespace
{

constexpr UINT cGammaPoints = 256;

DXGI_MODE_DESC Describe( const Gpu::Mode& mode, DXGI_FORMAT format )
{
    return { mode.width, mode.height, { mode.frequency, 1 }, format };
}

class Output final : public Object<IDXGIOutput>
{
public:
    explicit Output( Gpu::Output& output )
        : m_output( output )
    {
    }

    HRESULT GetDesc( DXGI_OUTPUT_DESC* description ) override
    {
        const Win32::HMONITOR handle = Win32::GetMonitorHandle( m_output.monitor );
        Win32::MONITORINFOEXW monitor;
        Win32::GetMonitorInfoW( handle, &monitor );
        *description = { {}, monitor.rcMonitor, m_output.attached, handle };
        std::ranges::copy( monitor.szDevice, description->DeviceName );
        return S_OK;
    }

    HRESULT GetDisplayModeList( DXGI_FORMAT format, UINT flags, UINT* count, DXGI_MODE_DESC* modes ) override
    {
        std::vector<DXGI_MODE_DESC> listed;
        for ( const Gpu::Mode& mode : m_output.modes )
            if ( !mode.scaled || flags & DXGI_ENUM_MODES_SCALING )
                listed.push_back( Describe( mode, format ) );
        if ( modes && *count < listed.size() )
            return DXGI_ERROR_MORE_DATA;
        *count = UINT( listed.size() );
        if ( modes )
            std::ranges::copy( listed, modes );
        return Gpu::GetMachine().TakeFailure( __func__ );
    }

    HRESULT FindClosestMatchingMode(
        const DXGI_MODE_DESC* wanted, DXGI_MODE_DESC* closest, IUnknown* ) override
    {
        if ( m_output.modes.empty() )
            return DXGI_ERROR_NOT_FOUND;
        const auto getDistance = [wanted]( const Gpu::Mode& mode )
        {
            return std::abs( INT64( mode.width ) - wanted->Width ) +
                   std::abs( INT64( mode.height ) - wanted->Height );
        };
        *closest = Describe( std::ranges::min( m_output.modes, {}, getDistance ), wanted->Format );
        return S_OK;
    }

    HRESULT GetGammaControlCapabilities( DXGI_GAMMA_CONTROL_CAPABILITIES* capabilities ) override
    {
        capabilities->NumGammaControlPoints = cGammaPoints;
        for ( UINT point = 0; point < cGammaPoints; ++point )
            capabilities->ControlPointPositions[point] = float( point ) / ( cGammaPoints - 1 );
        return Gpu::GetMachine().TakeFailure( __func__ );
    }

    HRESULT SetGammaControl( const DXGI_GAMMA_CONTROL* control ) override
    {
        if ( const HRESULT failure = Gpu::GetMachine().TakeFailure( __func__ ) )
            return failure;
        m_output.gammaCurve.resize( cGammaPoints );
        for ( UINT point = 0; point < cGammaPoints; ++point )
            m_output.gammaCurve[point] =
                control->GammaCurve[point].Red * control->Scale.Red + control->Offset.Red;
        return S_OK;
    }

private:
    Gpu::Output& m_output;
};

} // namespace

ComPtr<IDXGIOutput> CreateOutput( Gpu::Output& output )
{
    return Com::Make<Output>( output );
}

} // namespace Dxgi
