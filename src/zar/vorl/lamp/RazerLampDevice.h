#pragma once

#include <vorl/base/Vector.h>
#include <vorl/lamp/LampDevice.h>
#include <vorl/lamp/RazerChromaSdk.h>

namespace Vorl
{

/// One kind of Razer's devices, whether or not such a one is attached. It is dark before and after its life.
class RazerLampDevice final : public LampDevice
{
public:
    struct Kind
    {
        const char* entryPoint;
        int effect;
        int lightCount;
        bool hasKeys; ///< then as many colours of single keys follow those of the lights
    };

    static constexpr int cKeyboardColumns = 22;
    static constexpr Kind cKinds[] = {
        { "CreateKeyboardEffect", 8, 6 * cKeyboardColumns, true },
        { "CreateMouseEffect", 3, 30 },
        { "CreateHeadsetEffect", 4, 5 },
        { "CreateMousepadEffect", 2, 15 },
        { "CreateKeypadEffect", 2, 4 * 5 },
        { "CreateChromaLinkEffect", 1, 5 },
    };

    /// The library outlives it.
    RazerLampDevice( const RazerChromaSdk& sdk, const Kind& kind );
    ~RazerLampDevice() override;

    void Update() override;
    void SetColor( LampColor color ) override;
    void SetKeyColor( int key, LampColor color ) override;

private:
    void Send( int effect, const std::uint32_t* colors ) const;

    const Kind& m_kind;
    const Lighting::ChromaCreateEffect m_createEffect;
    Vector<std::uint32_t> m_colors;
    bool m_changed = true;
};

} // namespace Vorl
