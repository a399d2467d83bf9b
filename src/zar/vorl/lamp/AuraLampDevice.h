#pragma once

#include <atomic>
#include <mutex>

#include <platform/lighting/Aura.h>

#include <vorl/base/Map.h>
#include <vorl/base/Vector.h>
#include <vorl/lamp/LampDevice.h>

namespace Vorl
{

/// A device of ASUS's lighting service, whose calls are slow: one thread sets colours, another one updates.
class AuraLampDevice final : public LampDevice
{
public:
    /// Throws AuraError when the service fails.
    explicit AuraLampDevice( std::unique_ptr<Lighting::IAuraDevice> device );

    /// When the service fails, that is logged and the device is given up.
    void Update() override;
    void SetColor( LampColor color ) override;
    void SetKeyColor( int key, LampColor color ) override;

    bool HasChanged() const { return m_changed; }

private:
    struct Colors
    {
        std::uint32_t all = 0;
        FlatMap<std::uint16_t, std::uint32_t> keys; ///< by the service's codes
    };

    Colors TakeColors();
    void Send( const Colors& colors );

    std::unique_ptr<Lighting::IAuraDevice> m_device; ///< null once it is given up
    const std::uint32_t m_type;
    Vector<std::unique_ptr<Lighting::IAuraLight>> m_lights;
    std::mutex m_mutex; ///< guards the colours; never held while the service is called
    Colors m_colors;
    std::atomic<bool> m_changed = true;
};

} // namespace Vorl
