#pragma once

#include <cstdint>

namespace Vorl
{

/// What happens to a node. Its script for an event is that of the event's name.
enum class GuiNavEvent : std::uint8_t
{
    OnEnable,
    OnDisable,
    OnSelect,
    OnDeselect,
    OnNeutralActivatePositive,
    OnNeutralActivateNegative,
    OnActiveActivateNegative,
    OnDisabledActivateNegative,
    OnActiveActivatePositive,
    OnEnterNeutral,
    OnExitNeutral,
    OnEnterNeutralSelected,
    OnExitNeutralSelected,
    OnEnterActive,
    OnExitActive,
    OnEnterActiveSelected,
    OnExitActiveSelected,
    OnEnterDisabled,
    OnExitDisabled,
    OnEnterDisabledSelected,
    OnExitDisabledSelected,
    OnShow,
    OnHide,
    None
};

constexpr const char* GetGuiNavEventName( GuiNavEvent event )
{
    constexpr const char* cNames[] = { "OnEnable", "OnDisable", "OnSelect", "OnDeselect",
        "OnNeutralActivatePositive", "OnNeutralActivateNegative", "OnActiveActivateNegative",
        "OnDisabledActivateNegative", "OnActiveActivatePositive", "OnEnterNeutral", "OnExitNeutral",
        "OnEnterNeutralSelected", "OnExitNeutralSelected", "OnEnterActive", "OnExitActive",
        "OnEnterActiveSelected", "OnExitActiveSelected", "OnEnterDisabled", "OnExitDisabled",
        "OnEnterDisabledSelected", "OnExitDisabledSelected", "OnShow", "OnHide", "invalidEvent" };
    return cNames[int( event )];
}

} // namespace Vorl
