#pragma once

#include <memory>
#include <mutex>

#include <vorl/application/ApplicationModule.h>
#include <vorl/base/ListenerList.h>
#include <vorl/input/Controller.h>
#include <vorl/input/InputListener.h>

namespace Pads
{
class IDirectInput8W;
}

namespace Vorl
{

class Keyboard;
class Mouse;
class Pad;

/// The hub of input: it owns the devices, they give it their events, and every registered listener gets a copy
/// of each. The application has one from its start to its end, updates it in every frame and hands it every
/// message of its window. Listeners come and go on any thread; the devices belong to the window's.
class InputContext : public ApplicationModule
{
public:
    InputContext();
    ~InputContext() override;

    /// The application's context, or null.
    static InputContext* Instance();

    /// A listener is registered once, and removed before it goes.
    void AddInputListener( InputListener* listener );
    void RemoveInputListener( InputListener* listener );

    Keyboard& GetKeyboard() { return *m_keyboard; }

    Mouse& GetMouse() { return *m_mouse; }

    /// Null when there is none. A pad goes in an update, after the event that tells of it was queued.
    Pad* GetPad( const ControllerId& id );
    Controller* GetController( const ControllerId& id );

    /// Appends the pads, then the keyboard, then the mouse.
    void GetControllers( Vector<Controller*>& controllers );

    /// Puts an event into the queue of every listener.
    void Dispatch( const InputEvent& event );
    void DispatchKey( const ControllerId& controller, std::uint32_t key, bool down );

    /// Finds the pads that have come or gone, polls them, and moves the pointer.
    void Update( float seconds ) override;
    bool HandleWindowMessage(
        Win32::HWND window, unsigned message, Win32::WPARAM wParam, Win32::LPARAM lParam ) override;

private:
    void RefreshPads();

    std::mutex m_mutex; ///< guards the listeners
    ListenerList<InputListener> m_inputListeners;
    std::unique_ptr<Pads::IDirectInput8W> m_directInput; ///< null when it could not be started
    UniquePtr<Keyboard> m_keyboard;
    UniquePtr<Mouse> m_mouse;
    Vector<UniquePtr<Pad>> m_pads;
    Win32::HWND m_window = nullptr;
    bool m_isRefreshNeeded = true;
};

} // namespace Vorl
