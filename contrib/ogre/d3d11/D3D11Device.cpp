#include <contrib/ogre/d3d11/D3D11Device.h>

#include <chrono>
#include <thread>

#include <contrib/ogre/render/Adapters.h>
#include <vorl/base/StringFormat.h>
#include <vorl/log/DeveloperBox.h>
#include <vorl/report/Message.h>
#include <vorl/report/Report.h>

#include <OgreException.h>

namespace Ogre
{

using Vorl::StringFormat;

namespace
{

HRESULT createDevice( IDXGIAdapter* adapter, ID3D11Device** device, ID3D11DeviceContext** context )
{
    constexpr D3D_FEATURE_LEVEL cLevels[] = { D3D_FEATURE_LEVEL_11_1, D3D_FEATURE_LEVEL_11_0 };
    const auto create = [&]( const D3D_FEATURE_LEVEL* levels, UINT count )
    {
        return D3D11CreateDevice( adapter, adapter ? D3D_DRIVER_TYPE_UNKNOWN : D3D_DRIVER_TYPE_HARDWARE,
            nullptr, 0, levels, count, D3D11_SDK_VERSION, device, nullptr, context );
    };
    // A runtime that does not know 11.1 refuses the whole list.
    const HRESULT result = create( cLevels, 2 );
    return result == E_INVALIDARG ? create( cLevels + 1, 1 ) : result;
}

[[noreturn]] void exitWithoutDevice( HRESULT result )
{
    const char* message =
        "The selected GPU adapter does not support the required DirectX feature level: 11.0";
    const Vorl::UtfString reason =
        StringFormat( "D3D11CreateDevice returned error code %#010x", unsigned( result ) );
    Vorl::LogWithLocation( Vorl::Message( message, " (", reason.View(), ")" ) );
    Vorl::ShowAssertDialog( Vorl::DeveloperBoxKind::Message, message, reason.c_str(), "" );
    std::fflush( nullptr );
    std::_Exit( -1 ); // other threads still use what static destructors would end
}

void abortIfFailed( HRESULT result, const char* failure )
{
    if ( FAILED( result ) )
        VORL_ABORT( StringFormat( "%s%x", failure, unsigned( result ) ).c_str() );
}

DriverVersion getDriverVersion( IDXGIAdapter& adapter )
{
    DriverVersion version;
    if ( LARGE_INTEGER packed;
         SUCCEEDED( adapter.CheckInterfaceSupport( __uuidof( ID3D10Device ), &packed ) ) )
    {
        version.major = std::uint16_t( packed.QuadPart >> 48 );
        version.minor = std::uint16_t( packed.QuadPart >> 32 );
        version.release = std::uint16_t( packed.QuadPart >> 16 );
        version.build = std::uint16_t( packed.QuadPart );
    }
    return version;
}

} // namespace

ComPtr<IDXGIAdapter> D3D11Device::selectAdapter( std::uint32_t index, const String& name )
{
    ComPtr<IDXGIFactory1> factory;
    if ( FAILED( CreateDXGIFactory1( IID_PPV_ARGS( &factory ) ) ) )
        return nullptr;
    const ComPtr<IDXGIAdapter> adapter = findNamedAdapter( *factory.Get(), index, name );
    return adapter && SUCCEEDED( createDevice( adapter.Get(), nullptr, nullptr ) ) ? adapter : nullptr;
}

D3D11Device::D3D11Device( IDXGIAdapter* adapter, RenderCapabilities& capabilities )
{
    if ( const HRESULT result = createDevice( adapter, &m_device, &m_immediateContext ); FAILED( result ) )
        exitWithoutDevice( result );
    ComPtr<IDXGIDevice1> dxgiDevice;
    abortIfFailed( m_device.As( &dxgiDevice ), "D3D11 QueryInterface of D3D11 Device failed: " );
    abortIfFailed( dxgiDevice->GetAdapter( &m_adapter ), "D3D11 Adapter of D3D11 Device failed: " );
    m_device.As( &m_infoQueue );

    describeAdapter( getAdapter(), capabilities );
    capabilities.driverVersion = getDriverVersion( getAdapter() );
    ComPtr<ID3D11Device1> newer;
    D3D11_FEATURE_DATA_D3D11_OPTIONS options;
    capabilities.constantBufferOffsets = SUCCEEDED( m_device.As( &newer ) ) &&
                                         SUCCEEDED( m_device->CheckFeatureSupport(
                                             D3D11_FEATURE_D3D11_OPTIONS, &options, sizeof( options ) ) ) &&
                                         options.ConstantBufferOffsetting;
}

D3D11Device::~D3D11Device()
{
    for ( D3D11DeviceChild* child : m_children )
    {
        child->releaseDeviceObjects();
        child->m_device = nullptr;
    }
    m_immediateContext->Flush();
    m_immediateContext->ClearState();
}

ID3D11Device* D3D11Device::getDevice()
{
    clearStoredErrorMessages();
    return m_device.Get();
}

D3D11Device::LockedContext D3D11Device::lockContext()
{
    clearStoredErrorMessages();
    return { std::unique_lock( m_contextMutex ), m_immediateContext.Get() };
}

void D3D11Device::mark( ComPtr<ID3D11Query>& query )
{
    const D3D11_QUERY_DESC description{ D3D11_QUERY_EVENT };
    if ( !query )
        check( getDevice()->CreateQuery( &description, &query ), "Cannot create D3D11 query: " );
    lockContext()->End( query.Get() );
}

void D3D11Device::wait( const ComPtr<ID3D11Query>& query )
{
    // Meanwhile others need the context, to load textures.
    constexpr std::chrono::microseconds cPause( 100 );
    HRESULT result = S_OK;
    while ( query && ( result = lockContext()->GetData( query.Get(), nullptr, 0, 0 ) ) == S_FALSE )
        std::this_thread::sleep_for( cPause );
    abortIfLost( result );
}

void D3D11Device::clearStoredErrorMessages()
{
    if ( m_infoQueue )
        m_infoQueue->ClearStoredMessages();
}

std::vector<D3D11Device::StoredMessage> D3D11Device::getStoredMessages() const
{
    std::vector<StoredMessage> messages;
    const UINT64 count = m_infoQueue ? m_infoQueue->GetNumStoredMessages() : 0;
    for ( UINT64 index = 0; index < count; ++index )
    {
        SIZE_T size = 0;
        m_infoQueue->GetMessage( index, nullptr, &size );
        std::vector<D3D11_MESSAGE> record( size / sizeof( D3D11_MESSAGE ) + 1 ); // its text follows it
        if ( SUCCEEDED( m_infoQueue->GetMessage( index, record.data(), &size ) ) )
            messages.push_back( { record[0].Severity, record[0].pDescription } );
    }
    return messages;
}

bool D3D11Device::isError()
{
    return std::ranges::any_of( getStoredMessages(),
        []( const StoredMessage& message ) { return message.severity <= D3D11_MESSAGE_SEVERITY_WARNING; } );
}

String D3D11Device::getErrorDescription( HRESULT result )
{
    String description = StringFormat( "(0x%x) ", unsigned( result ) ).c_str();
    if ( result == E_INVALIDARG )
        description += "invalid parameters were passed.\n";
    for ( const StoredMessage& message : getStoredMessages() )
        description += message.text + '\n';
    return description;
}

void D3D11Device::check( HRESULT result, const String& failure )
{
    abortIfLost( result );
    if ( FAILED( result ) || isError() )
        OGRE_EXCEPT( Exception::ERR_RENDERINGAPI_ERROR, failure + getErrorDescription( result ) );
}

void D3D11Device::abortIfLost( HRESULT result ) const
{
    if ( const HRESULT reason = getLossReason( result ) )
        VORL_ABORT( StringFormat( "D3DDevice error: device lost: 0x%08X", unsigned( reason ) ).c_str() );
}

HRESULT D3D11Device::getLossReason( HRESULT result ) const
{
    if ( result != DXGI_ERROR_DEVICE_REMOVED && result != DXGI_ERROR_DEVICE_RESET )
        return S_OK;
    const HRESULT reason = result == DXGI_ERROR_DEVICE_REMOVED ? m_device->GetDeviceRemovedReason() : result;
    return FAILED( reason ) ? reason : result;
}

D3D11DeviceChild::D3D11DeviceChild( D3D11Device& device )
    : m_device( &device )
{
    const std::lock_guard lock( device.m_childMutex );
    device.m_children.insert( this );
}

D3D11DeviceChild::~D3D11DeviceChild()
{
    if ( !m_device )
        return;
    const std::lock_guard lock( m_device->m_childMutex );
    m_device->m_children.erase( this );
}

D3D11Device& D3D11DeviceChild::getDevice() const
{
    if ( !m_device )
        OGRE_EXCEPT( Exception::ERR_INVALID_STATE, "The render system has shut down" );
    return *m_device;
}

void setDebugName( ID3D11DeviceChild& object, std::string_view name )
{
    object.SetPrivateData( WKPDID_D3DDebugObjectName, UINT( name.size() ), name.data() );
}

} // namespace Ogre
