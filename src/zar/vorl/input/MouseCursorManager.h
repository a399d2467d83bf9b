#pragma once

#include <vorl/base/SingletonFactory.h>
#include <vorl/input/GamepadPointer.h>

namespace Vorl
{

/// Knows where the user points, be it with the mouse or with a pad. The input context keeps it up to date.
class MouseCursorManager
{
public:
    static MouseCursorManager* Instance() { return GetSingleton<MouseCursorManager>(); }

    /// From (0, 0) at the top left of the window to (1, 1) at its bottom right.
    Math::Vector2 GetPointerPosition() const { return m_pointer.GetPosition(); }

    GamepadPointer& GetGamepadPointer() { return m_pointer; }

private:
    GamepadPointer m_pointer;
};

} // namespace Vorl
