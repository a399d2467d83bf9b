#include <vorl/sound/detail/xaudio2/MMNotificationClient.h>

#include <cstdio>

#include <vorl/base/WideText.h>
#include <vorl/sound/detail/SoundLog.h>

namespace Vorl
{

using namespace XAudio2;

MMNotificationClient::MMNotificationClient()
{
    if ( const HRESULT result = CoCreateInstance(
             CLSID_MMDeviceEnumerator, nullptr, CLSCTX_INPROC_SERVER, IID_PPV_ARGS( &m_enumerator ) );
         FAILED( result ) )
        std::printf( "Unable to instantiate device enumerator: %x\n", unsigned( result ) );
    else if ( const HRESULT result = m_enumerator->RegisterEndpointNotificationCallback( this );
              FAILED( result ) )
        std::printf( "Unable to register for stream switch notifications: %x\n", unsigned( result ) );
}

MMNotificationClient::~MMNotificationClient()
{
    if ( m_enumerator )
        m_enumerator->UnregisterEndpointNotificationCallback( this );
}

HRESULT MMNotificationClient::QueryInterface( REFIID iid, void** object )
{
    if ( !object )
        return E_POINTER;
    *object = iid == __uuidof( IUnknown ) || iid == __uuidof( IMMNotificationClient ) ? this : nullptr;
    if ( !*object )
        return E_NOINTERFACE;
    AddRef();
    return S_OK;
}

HRESULT MMNotificationClient::OnDeviceStateChanged( const char16_t* device, DWORD state )
{
    SoundLog( "OnDeviceStateChanged ", WideToUtf8( device ? device : u"" ), ", NewState: ", state );
    return S_OK;
}

HRESULT MMNotificationClient::OnDefaultDeviceChanged( EDataFlow, ERole, const char16_t* device )
{
    if ( device )
        SoundLog( "New default audio device: ", WideToUtf8( device ) );
    else
        SoundLog( "New default audio device" );
    return S_OK;
}

} // namespace Vorl
