#include <vorl/user/BackEnds.h>

#include <vorl/application/ApplicationAbstract.h>
#include <vorl/user/Achievements.h>
#include <vorl/user/ClipRecorder.h>
#include <vorl/user/DefaultSignIn.h>
#include <vorl/user/GameStreaming.h>
#include <vorl/user/Leaderboards.h>
#include <vorl/base/OutsideText.h>
#include <vorl/user/PlatformInventory.h>
#include <vorl/user/Presence.h>
#include <vorl/user/UserServices.h>
#include <vorl/user/Workshop.h>

namespace Vorl
{

namespace
{

/// The keys of the platforms' values, in the order of UserPlatform.
constexpr const char* cPlatformKeys[] = { "STEAM_ID", "SCID" };

const bool s_filed = FileApplicationModule( ApplicationPlace::UserServices,
    []() -> UniquePtr<ApplicationModule>
    { return CreateUserServices( ApplicationAbstract::Instance()->GetDesc() ); } );

UniquePtr<UserServices> CreateRegistry( const ApplicationDesc& desc )
{
    UniquePtr<UserServices> registry;
    for ( std::size_t platform = 0; platform < std::size( cPlatformKeys ); ++platform )
        if ( const Optional<UtfString> value = desc.FindValue( cPlatformKeys[platform] ) )
        {
            if ( const auto factory = g_userServiceFactories<UserServices>[platform] )
                registry = factory( *value );
            else
                LogInfo( Message( "The program has no user services for ", cPlatformKeys[platform] ) );
        }
    return registry ? std::move( registry ) : MakeUnique<UserServices>();
}

/// Null where no back end serves it.
template<class Interface>
UniquePtr<Interface> CreateService( const ApplicationDesc& desc )
{
    const auto& factories = g_userServiceFactories<Interface>;
    for ( std::size_t platform = 0; platform < std::size( cPlatformKeys ); ++platform )
        if ( const Optional<UtfString> value = desc.FindValue( cPlatformKeys[platform] );
             value && factories[platform] )
            return factories[platform]( *value );
    const auto anywhere = factories[int( UserPlatform::Any )];
    return anywhere ? anywhere( desc.m_name ) : nullptr;
}

template<class Interface, class Dummy = void>
void AddService( UserServices& services, const ApplicationDesc& desc )
{
    if ( UniquePtr<Interface> service = CreateService<Interface>( desc ) )
        services.AddService<Interface>( std::move( service ) );
    else if constexpr ( !std::is_void_v<Dummy> )
        services.AddService<Interface>( MakeUnique<Dummy>() );
}

} // namespace

UniquePtr<UserServices> CreateUserServices( const ApplicationDesc& desc )
{
    UniquePtr<UserServices> services = CreateRegistry( desc );
    AddService<SignIn, DefaultSignIn>( *services, desc );
    if ( desc.m_disableAchievements )
        services->AddService<Achievements>( MakeUnique<AchievementsDummy>() );
    else
        AddService<Achievements, AchievementsDummy>( *services, desc );
    AddService<Leaderboards, LeaderboardsDummy>( *services, desc );
    AddService<GameStreaming>( *services, desc );
    AddService<Presence, PresenceDummy>( *services, desc );
    AddService<ClipRecorder>( *services, desc );
    AddService<Workshop, WorkshopDummy>( *services, desc );
    AddService<PlatformInventory, PlatformInventoryDummy>( *services, desc );
    services->Initialize();
    return services;
}

} // namespace Vorl
