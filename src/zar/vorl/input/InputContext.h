#pragma once

#include <mutex>

#include <vorl/application/ApplicationModule.h>
#include <vorl/base/Vector.h>
#include <vorl/input/InputListener.h>

namespace Vorl
{

/// The hub of input: devices give it their events, and every registered listener gets a copy of each. The
/// application has one from its start to its end, updates it in every frame and hands it every message of
/// its window.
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

    /// Puts an event into the queue of every listener.
    void Dispatch( const InputEvent& event );

private:
    std::mutex m_mutex;
    Vector<InputListener*> m_inputListeners;
};

} // namespace Vorl
