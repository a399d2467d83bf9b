#pragma once

#include <vorl/action/ActionComponent.h>
#include <vorl/world/System.h>

namespace Vorl
{

/// Gives each ActionComponent the stack of its player, and adds the listed mappers that the stack lacks. Entities
/// that name the same mapper share it; when its owner goes, another one brings it anew.
class ActionSystem final : public SelfAware<ActionSystem, System>
{
    SystemPlace GetSystemPlace() const override { return SystemPlace::Actions; }

    void Init( World& world ) override;
    void Update( float deltaTime ) override;

    /// False, after a report, when the mapper cannot be made.
    bool AddMapper( ActionMapperStack& stack, const ActionMapperInfo& info );

    FlatSet<std::pair<StringHash, std::uint32_t>>
        m_refused; ///< names and classes that only a new component tries again
};

} // namespace Vorl
