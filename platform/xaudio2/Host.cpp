#include <platform/xaudio2/Host.h>

#include <platform/xaudio2/MMDevice.h>
#include <platform/xaudio2/detail/Engine.h>

namespace XAudio2
{

Host& GetHost()
{
    // Never destroyed: an engine may still be mixing while static objects end.
    static Host& s_host = *new Host;
    return s_host;
}

void Host::Reset( const Device& device )
{
    const std::lock_guard lock( m_settingsMutex );
    m_device = device;
    m_failures.clear();
}

Device Host::GetDevice() const
{
    const std::lock_guard lock( m_settingsMutex );
    return m_device;
}

void Host::Fail( const std::string& call, std::int32_t code )
{
    const std::lock_guard lock( m_settingsMutex );
    m_failures[call] = code;
}

std::int32_t Host::GetFailure( std::string_view call ) const
{
    const std::lock_guard lock( m_settingsMutex );
    const auto found = m_failures.find( call );
    return found == m_failures.end() ? S_OK : found->second;
}

std::vector<float> Host::Render( std::size_t frames )
{
    const std::lock_guard lock( m_listsMutex );
    std::vector<float> samples;
    for ( auto engine = m_engines.rbegin(); engine != m_engines.rend() && samples.empty(); ++engine )
        samples = ( *engine )->RenderByHand( frames );
    return samples;
}

void Host::LoseDevice( std::int32_t error )
{
    const std::lock_guard lock( m_listsMutex );
    for ( Engine* engine : m_engines )
        engine->LoseDevice( error );
}

void Host::RaiseVoiceError( std::int32_t error )
{
    const std::lock_guard lock( m_listsMutex );
    for ( Engine* engine : m_engines )
        engine->RaiseVoiceError( error );
}

void Host::ChangeDefaultDevice( const char16_t* device )
{
    const std::lock_guard lock( m_listsMutex );
    for ( IMMNotificationClient* client : m_clients )
        client->OnDefaultDeviceChanged( eRender, eConsole, device );
}

void Host::ChangeDeviceState( const char16_t* device, std::uint32_t state )
{
    const std::lock_guard lock( m_listsMutex );
    for ( IMMNotificationClient* client : m_clients )
        client->OnDeviceStateChanged( device, state );
}

std::size_t Host::GetVoiceCount() const
{
    const std::lock_guard lock( m_listsMutex );
    std::size_t count = 0;
    for ( const Engine* engine : m_engines )
        count += engine->GetVoiceCount();
    return count;
}

} // namespace XAudio2
