#include <platform/xaudio2/MMDevice.h>

#include <platform/com/Object.h>
#include <platform/xaudio2/Host.h>

namespace XAudio2
{

class DeviceEnumerator final : public Com::Object<IMMDeviceEnumerator>
{
public:
    HRESULT RegisterEndpointNotificationCallback( IMMNotificationClient* client ) override
    {
        Host& host = GetHost();
        if ( const HRESULT failure = host.GetFailure( "RegisterEndpointNotificationCallback" ) )
            return failure;
        const std::lock_guard lock( host.m_listsMutex );
        host.m_clients.push_back( client );
        return S_OK;
    }

    HRESULT UnregisterEndpointNotificationCallback( IMMNotificationClient* client ) override
    {
        Host& host = GetHost();
        const std::lock_guard lock( host.m_listsMutex );
        return std::erase( host.m_clients, client ) ? S_OK : E_INVALIDARG;
    }
};

HRESULT CoCreateInstance( const GUID& classId, IUnknown*, DWORD, REFIID iid, void** object )
{
    *object = nullptr;
    if ( const HRESULT failure = GetHost().GetFailure( "CoCreateInstance" ) )
        return failure;
    return classId == CLSID_MMDeviceEnumerator ? Com::Create<DeviceEnumerator>( iid, object ) : E_NOINTERFACE;
}

} // namespace XAudio2
