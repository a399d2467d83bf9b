#pragma once

#include <typeindex>

#include <vorl/application/ApplicationModule.h>
#include <vorl/base/Vector.h>
#include <vorl/user/UserService.h>

namespace Vorl
{

struct ApplicationDesc;

/// The services of the platform that the game runs on, one for each interface. The application has them from
/// its InitPlatformServices to its end:
///
///     SignIn& signIn = GetUserServices().GetService<SignIn>();
///     signIn.SignInUser( {} );
///
/// The interfaces are SignIn, Achievements, Leaderboards, GameStreaming, Presence, ClipRecorder, Workshop and
/// PlatformInventory.
class UserServices : public ApplicationModule
{
public:
    /// There is one at a time.
    UserServices();

    /// Ends the services, the last first.
    ~UserServices() override;

    /// Takes the one service of an interface, before Initialize.
    template<class Interface>
    Interface* AddService( UniquePtr<std::type_identity_t<Interface>> service )
    {
        return static_cast<Interface*>( Add( typeid( Interface ), std::move( service ) ) );
    }

    /// Asking for one that was never added ends the program.
    template<class Interface>
    Interface& GetService() const
    {
        return static_cast<Interface&>( Get( typeid( Interface ) ) );
    }

    // Each goes to every service.
    virtual void Initialize();
    void Update( float seconds ) override;
    void Suspend() override;
    void Resume() override;

private:
    struct Entry
    {
        std::type_index interface;
        UniquePtr<UserService> service;
    };

    UserService* Add( std::type_index interface, UniquePtr<UserService> service );
    UserService& Get( std::type_index interface ) const;

    template<class... Arguments>
    void CallAll( void ( UserService::*operation )( Arguments... ), Arguments... arguments );

    bool m_initialized = false;
    Vector<Entry> m_services;
};

/// The services that the description's platform values call for, initialized. Dummies serve for whatever no
/// back end of the program does; streaming and clips have none.
UniquePtr<UserServices> CreateUserServices( const ApplicationDesc& desc );

/// Asking while there are none ends the program.
UserServices& GetUserServices();

} // namespace Vorl
