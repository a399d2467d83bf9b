#include <vorl/app/console/Binder.h>

#include <vorl/app/console/Console.h>
#include <vorl/base/SingletonFactory.h>
#include <vorl/input/InputContext.h>

namespace Vorl
{

namespace
{
/// Gives the binder its keys, once in every frame. An application without a window has no input.
struct BinderModule final : ApplicationModule
{
    BinderModule()
    {
        if ( InputContext* input = InputContext::Instance() )
            input->AddInputListener( Binder::Instance() );
    }

    ~BinderModule() override
    {
        if ( InputContext* input = InputContext::Instance() )
            input->RemoveInputListener( Binder::Instance() );
    }

    void Update( float seconds ) override { Binder::Instance()->ProcessEvents( seconds ); }
};

const bool s_filed = FileApplicationModule(
    ApplicationPlace::Console, []() -> UniquePtr<ApplicationModule> { return MakeUnique<BinderModule>(); } );
} // namespace

Binder::Binder()
{
    TextInputOwnership::Instance()->AddListener( this );
}

Binder* Binder::Instance()
{
    return GetSingleton<Binder>();
}

void Binder::Bind( std::uint32_t key, UtfStringView command )
{
    const std::lock_guard lock( m_mutex );
    m_commands[key] = command;
}

void Binder::OnKeyUp( const ControllerId&, std::uint32_t key )
{
    if ( m_isTextTyped )
        return;
    UtfString command;
    {
        const std::lock_guard lock( m_mutex );
        const auto found = m_commands.find( key );
        if ( found != m_commands.end() )
            command = found->second;
    }
    Console::Instance()->Execute( command );
}

} // namespace Vorl
