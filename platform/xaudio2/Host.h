#pragma once

#include <cstdint>
#include <map>
#include <mutex>
#include <string>
#include <vector>

namespace XAudio2
{

class Engine;
class IMMNotificationClient;

/// What moves a mixer's time.
enum class Drive
{
    Speakers, ///< the machine's sound device, or the clock where it has none
    Clock,
    Hand ///< only Host::Render
};

struct Device
{
    Drive drive = Drive::Speakers;
    std::uint32_t channels = 2;
    std::uint32_t sampleRate = 48000;
    bool hasLowFrequencySpeaker = false;
};

/// The machine behind the calls, as a test wants it:
///
///     GetHost().Reset( { .drive = Drive::Hand, .channels = 6 } );
///     ...
///     const std::vector<float> samples = GetHost().Render( 480 );
class Host
{
public:
    /// Forgets the failures and sets the device that mastering voices get from now on.
    void Reset( const Device& device = {} );

    Device GetDevice() const;

    /// From now on the call of that name answers the code and does nothing; 0 lets it work again. Those that can
    /// fail are the ones that create or register, "Start", "Stop" and "SubmitSourceBuffer".
    void Fail( const std::string& call, std::int32_t code );
    std::int32_t GetFailure( std::string_view call ) const;

    /// Mixes so many frames in the newest engine that is driven by hand: what the speakers get, interleaved.
    std::vector<float> Render( std::size_t frames );

    /// Every engine reports the error and is silent from then on; its time goes on, so that sounds still end.
    void LoseDevice( std::int32_t error );

    /// Every source voice reports the error.
    void RaiseVoiceError( std::int32_t error );

    void ChangeDefaultDevice( const char16_t* device );
    void ChangeDeviceState( const char16_t* device, std::uint32_t state );

    /// The voices of all kinds that are alive.
    std::size_t GetVoiceCount() const;

private:
    friend class Engine;
    friend class DeviceEnumerator;

    mutable std::mutex m_settingsMutex;
    Device m_device;
    std::map<std::string, std::int32_t, std::less<>> m_failures;

    mutable std::mutex m_listsMutex; ///< held while their members are called, so that none ends meanwhile
    std::vector<Engine*> m_engines;
    std::vector<IMMNotificationClient*> m_clients;
};

Host& GetHost();

} // namespace XAudio2
