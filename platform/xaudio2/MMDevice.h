#pragma once

#include <platform/com/Com.h>

/// How a program hears that sound devices come, go and become the default. Only the Host makes that happen.
namespace XAudio2
{

inline constexpr GUID CLSID_MMDeviceEnumerator = Com::MakeGuid( "MMDeviceEnumerator" );
inline constexpr DWORD CLSCTX_INPROC_SERVER = 1;

enum EDataFlow
{
    eRender
};

enum ERole
{
    eConsole
};

class IMMNotificationClient : public IUnknown
{
public:
    virtual HRESULT OnDeviceStateChanged( const char16_t* device, DWORD state ) = 0;

    /// The device is null when there is none any more.
    virtual HRESULT OnDefaultDeviceChanged( EDataFlow flow, ERole role, const char16_t* device ) = 0;
};

class IMMDeviceEnumerator : public IUnknown
{
public:
    /// Takes no reference: the client lives until it is unregistered.
    virtual HRESULT RegisterEndpointNotificationCallback( IMMNotificationClient* client ) = 0;
    virtual HRESULT UnregisterEndpointNotificationCallback( IMMNotificationClient* client ) = 0;
};

HRESULT CoCreateInstance( const GUID& classId, IUnknown* outer, DWORD context, REFIID iid, void** object );

} // namespace XAudio2

COM_IDENTIFY( XAudio2::IMMNotificationClient )
COM_IDENTIFY( XAudio2::IMMDeviceEnumerator )
