#pragma once

#include <atomic>
#include <mutex>

#include <vorl/base/Map.h>
#include <vorl/input/InputListener.h>
#include <vorl/input/TextInputOwnership.h>

namespace Vorl
{

/// Runs console commands when keys are released, except while the user types into a text field.
class Binder final
    : public InputListener
    , private TextInputOwnership::Listener
{
public:
    Binder();

    static Binder* Instance();

    /// The key runs this command from now on, and no other.
    void Bind( std::uint32_t key, UtfStringView command );

    void OnKeyUp( const ControllerId& controller, std::uint32_t key ) override;

private:
    void OnTextInputAcquired( GuiTextEditNode* ) override { m_isTextTyped = true; }

    void OnTextInputUpdate( float, GuiTextEditNode* ) override {}

    void OnTextInputReleased() override { m_isTextTyped = false; }

    std::atomic<bool> m_isTextTyped = false;
    std::mutex m_mutex;
    Map<std::uint32_t, UtfString> m_commands;
};

} // namespace Vorl
