#include <lua.hpp>

#include <support/ReportRecorder.h>
#include <support/TextForm.h>
#include <vorl/component/DatabaseRequests.h>
#include <vorl/component/EffectRequests.h>
#include <vorl/component/MotionEvents.h>
#include <vorl/component/SoundEvents.h>
#include <vorl/component/TriggerEvents.h>
#include <vorl/reflection/TypeInstance.h>
#include <vorl/script/LuaRegistry.h>

using namespace Vorl;

TEST( ScriptEvents, MembersAreStoredUnderTheirNumbers )
{
    ReportRecorder reports;
    EXPECT_EQ( StoredText( MoveEndEvent{ { Entity( 7 ) } }, "argName.id" ), "7" );
    const auto request =
        FromText<SetDatabaseIntEntryRequest>( "argName1\n{\nid 3\n}\nargName2 ammo\nargName3 -5" );
    EXPECT_EQ(
        std::tuple( request.entity, request.key, request.value ), std::tuple( Entity( 3 ), "ammo", -5 ) );
}

TEST( ScriptEvents, ScriptsReadThemByGetters )
{
    ReportRecorder reports;
    GetTypeRegistrar().RunAll( GetTypeRegistry() );
    const std::unique_ptr<lua_State, void ( * )( lua_State* )> state( luaL_newstate(), lua_close );
    luaL_openlibs( state.get() );
    GetLuaRegistry().BindClasses( state.get() );
    const auto set = [&]<class Event>( const char* name, Event& event )
    {
        PushToLua( state.get(), { GetTypeRegistry().GetType<Event>(), &event } );
        lua_setglobal( state.get(), name );
    };
    EnteredTriggerEvent entered{ { Entity( 0x80000001 ) }, Entity( 4 ), "gate" };
    ShockWaveEvent wave{ {}, { 1, 2, 3 }, 4.5f };
    SpawnEffectGroupWithTransformRequest spawn{ {}, StringHash( 0xF0000000 ), { .position = { 7, 8, 9 } } };
    SetDatabaseIntEntryRequest entry{ {}, "ammo", -5 };
    SoundSynthesizedCreatedEvent sound{ { Entity( 1 ) }, Entity( 2 ) };
    set( "entered", entered );
    set( "wave", wave );
    set( "spawn", spawn );
    set( "entry", entry );
    set( "sound", sound );

    for ( const std::string condition : {
              "entered:GetEntity() == 2147483649 and entered:GetOtherEntity() == 4",
              "tostring( entered:Gettag() ) == 'gate' and entered:Gettag() == entered:Gettag()",
              "tostring( entered ):find( 'EnteredTriggerEvent:' ) == 1",
              "wave:GetCenter().z == 3 and wave:GetCenter() ~= wave:GetCenter() and wave:GetPower() == 4.5",
              "spawn:GetGroup() == 4026531840 and spawn:GetTransform():GetPosition().y == 8",
              "spawn:GetTransform():GetOrientation().w == 1",
              "entry:GetKey() == 'ammo' and entry:GetValue() == -5",
              "sound:GetParentEntity() == 1 and sound:GetEntity() == 2",
              "not pcall( wave.GetPower, entry ) and not pcall( wave.GetPower ) and not pcall( "
              "wave.GetPower, 1 )",
              "not pcall( function() return ShockWaveEvent():GetPower() end )",
          } )
        EXPECT_EQ( luaL_dostring( state.get(), ( "assert( " + condition + " )" ).c_str() ), 0 )
            << condition << ": " << lua_tostring( state.get(), -1 );
}
