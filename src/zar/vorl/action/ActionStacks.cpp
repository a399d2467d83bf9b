#include <vorl/action/ActionStacks.h>

#include <vorl/base/SingletonFactory.h>
#include <vorl/input/InputContext.h>

namespace Vorl
{

namespace
{

struct PlayerStacks
{
    std::mutex mutex;
    Map<UtfString, SharedPtr<ActionMapperStack>> byPlayer; ///< so everybody's comes first
    InputContext* input = nullptr;                         ///< that they listen to
};

const bool s_filed = FileApplicationModule(
    ApplicationPlace::Actions, []() -> UniquePtr<ApplicationModule> { return MakeUnique<ActionStacks>(); } );

} // namespace

SharedPtr<ActionMapperStack> GetActionMapperStack( UtfStringView playerId )
{
    PlayerStacks& stacks = *GetSingleton<PlayerStacks>();
    const std::lock_guard lock( stacks.mutex );
    SharedPtr<ActionMapperStack>& stack = stacks.byPlayer[UtfString( playerId )];
    if ( !stack )
    {
        stack = MakeShared<ActionMapperStack>();
        if ( stacks.input )
            stacks.input->AddInputListener( &stack->GetListener() );
    }
    return stack;
}

ActionStacks::ActionStacks()
{
    GetActionMapperStack( "" );
    PlayerStacks& stacks = *GetSingleton<PlayerStacks>();
    const std::lock_guard lock( stacks.mutex );
    if ( ( stacks.input = InputContext::Instance() ) )
        for ( const auto& [player, stack] : stacks.byPlayer )
            stacks.input->AddInputListener( &stack->GetListener() );
}

ActionStacks::~ActionStacks()
{
    decltype( PlayerStacks::byPlayer ) forgotten; // their mappers end without the lock
    PlayerStacks& stacks = *GetSingleton<PlayerStacks>();
    const std::lock_guard lock( stacks.mutex );
    forgotten.swap( stacks.byPlayer );
    if ( InputContext* input = std::exchange( stacks.input, nullptr ) )
        for ( const auto& [player, stack] : forgotten )
            input->RemoveInputListener( &stack->GetListener() );
}

void ActionStacks::Update( float seconds )
{
    {
        PlayerStacks& stacks = *GetSingleton<PlayerStacks>();
        const std::lock_guard lock( stacks.mutex );
        m_updated.clear();
        for ( const auto& [player, stack] : stacks.byPlayer )
            m_updated.push_back( stack );
    }
    for ( const SharedPtr<ActionMapperStack>& stack : m_updated )
        stack->Update( seconds, stack != m_updated.front() ? m_updated.front().get() : nullptr );
}

} // namespace Vorl
