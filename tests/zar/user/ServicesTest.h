#pragma once

#include <gmock/gmock.h>

#include <platform/gdk/Host.h>
#include <platform/gfe/Host.h>
#include <platform/steam/Host.h>
#include <support/ReportRecorder.h>

#include <vorl/application/ApplicationDesc.h>
#include <vorl/user/Achievements.h>
#include <vorl/user/UserServices.h>

/// User services without an application, on platforms that have just started. Whatever a test did, nothing of
/// a platform's may be left open when the services are gone.
struct ServicesTest : testing::Test
{
    ServicesTest()
    {
        steam.Reset();
        gfe.Reset();
        gdk = {};
    }

    ~ServicesTest() override
    {
        services.reset();
        EXPECT_TRUE( steam.queries.empty() );
        EXPECT_TRUE( steam.inventoryResults.empty() );
        EXPECT_EQ( gdk.openHandles, 0 );
        EXPECT_EQ( gfe.openHandles, 0 );
        EXPECT_TRUE( gfe.pending.empty() );
    }

    /// Starts the services anew, with a value of a platform or without.
    void Start( const char* key = nullptr, const char* value = "" )
    {
        services.reset();
        desc.m_platformValues.clear();
        if ( key )
            desc.m_platformValues[key] = value;
        services = CreateUserServices( desc );
    }

    void RunFrames( int count = 1 )
    {
        while ( count-- > 0 )
            services->Update( 0.01f );
    }

    template<class Interface>
    static Interface& Get()
    {
        return Vorl::GetUserServices().GetService<Interface>();
    }

    ReportRecorder reports;
    Steam::Host& steam = Steam::GetHost();
    Gdk::Host& gdk = Gdk::GetHost();
    Gfe::Host& gfe = Gfe::GetHost();
    Vorl::ApplicationDesc desc{ "Game" };
    Vorl::UniquePtr<Vorl::UserServices> services;
};

/// Notes what it hears: "+key" and "-key" for users, "key+index" and "key-index" for their controllers.
struct SignInRecorder final : Vorl::SignInListener
{
    void OnUserStatusChanged( const Vorl::UserInfo& user, Vorl::UserStatus status ) override
    {
        Note( ( status == Vorl::UserStatus::SignedIn ? "+" : "-" ) + std::string( user.key ) );
    }

    void OnControllerChanged(
        const Vorl::UserInfo& user, Vorl::ControllerId controller, Vorl::ControllerChange change ) override
    {
        Note( std::string( user.key ) + ( change == Vorl::ControllerChange::Attached ? "+" : "-" ) +
              std::to_string( controller.index ) );
    }

    void Note( const std::string& text )
    {
        heard.push_back( text );
        if ( const std::function<void()> action = std::exchange( next, nullptr ) )
            action();
    }

    Texts heard;
    std::function<void()> next; ///< what it does in its next call
};

inline Texts KeysOf( const Vorl::SignIn& signIn )
{
    Texts keys;
    for ( const Vorl::UserInfo& user : signIn.GetUsers() )
        keys.emplace_back( user.key );
    return keys;
}
