#pragma once

#include <atomic>

#include <platform/xaudio2/MMDevice.h>

namespace Vorl
{

/// Logs what the system says of its sound devices, for as long as it lives. Sound stays on the device that it has.
class MMNotificationClient final : public XAudio2::IMMNotificationClient
{
public:
    MMNotificationClient();
    ~MMNotificationClient();

    HRESULT QueryInterface( REFIID iid, void** object ) override;

    ULONG AddRef() override { return ++m_references; }

    /// Never frees it.
    ULONG Release() override { return --m_references; }

    HRESULT OnDeviceStateChanged( const char16_t* device, DWORD state ) override;
    HRESULT OnDefaultDeviceChanged( XAudio2::EDataFlow, XAudio2::ERole, const char16_t* device ) override;

private:
    ComPtr<XAudio2::IMMDeviceEnumerator> m_enumerator;
    std::atomic<ULONG> m_references = 0;
};

} // namespace Vorl
