#pragma once

#include <vorl/action/ActionMapperStack.h>
#include <vorl/application/ApplicationModule.h>

namespace Vorl
{

/// The one stack of a player, made if need be; from any thread. That of "" is everybody's: menus lie there, and
/// what its mappers consume reaches no other stack.
SharedPtr<ActionMapperStack> GetActionMapperStack( UtfStringView playerId );

/// The module at the shell's place Actions: it ties the players' stacks to the input context, if there is one, and
/// updates them once a frame. So worlds and the interface see the same values throughout it. The stacks are
/// forgotten when it ends.
class ActionStacks final : public ApplicationModule
{
public:
    ActionStacks();
    ~ActionStacks() override;

    void Update( float seconds ) override;

private:
    Vector<SharedPtr<ActionMapperStack>> m_updated;
};

} // namespace Vorl
