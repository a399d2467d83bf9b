#pragma once

#include <atomic>
#include <span>
#include <thread>

#include <vorl/application/ApplicationModule.h>
#include <vorl/lamp/AuraLampDevice.h>
#include <vorl/lamp/RazerLampDevice.h>

namespace Vorl
{

/// Lights up the keyboards, mice and other devices of Razer and ASUS, as far as their software is installed:
///
///     GetLampContext()->SetColor( { 0, 0, 64 } );
///     GetLampContext()->SetKeysColor( std::array{ +'W', +'A', +'S', +'D' }, { 255, 128, 0 } );
///
/// It is the module at the shell's place Lighting, and belongs to the main thread. Razer's devices are sent their
/// colours up to sixty times a second; those of ASUS by a worker, which sleeps until one changes.
class LampContext final : public ApplicationModule
{
public:
    LampContext();
    ~LampContext() override;

    void Update( float seconds ) override;

    /// One colour for all lights, those of single keys included.
    void SetColor( LampColor color );

    /// By virtual keys.
    void SetKeyColor( int key, LampColor color ) { SetKeysColor( { &key, 1 }, color ); }

    void SetKeysColor( std::span<const int> keys, LampColor color );

private:
    void StartAura();
    void Run();

    template<class Function>
    void ChangeDevices( Function function );
    void WakeWorker();

    RazerChromaSdk m_razer;
    Vector<UniquePtr<RazerLampDevice>> m_razerDevices;
    float m_secondsWaited = 0;

    std::unique_ptr<Lighting::IAuraService> m_aura;
    Vector<UniquePtr<AuraLampDevice>> m_auraDevices;
    std::atomic<bool> m_running = true;
    std::atomic<unsigned> m_changeCount = 0; ///< what the worker sleeps on
    std::thread m_worker;
};

/// The application's, which is started if need be; null without an application.
LampContext* GetLampContext();

/// For programs that load this one: whether contexts that are made from now on use the service of ASUS.
extern "C" void EnableASUSIntegration();
extern "C" void DisableASUSIntegration();

} // namespace Vorl
