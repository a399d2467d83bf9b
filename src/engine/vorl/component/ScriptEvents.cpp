#include <vorl/component/AnimationEvents.h>
#include <vorl/component/DatabaseRequests.h>
#include <vorl/component/EffectRequests.h>
#include <vorl/component/FadeRequests.h>
#include <vorl/component/MotionEvents.h>
#include <vorl/component/SoundEvents.h>
#include <vorl/component/TriggerEvents.h>
#include <vorl/event/EntityEventQueueRegistry.h>
#include <vorl/reflection/TypeBuilder.h>
#include <vorl/script/LuaBinding.h>
#include <vorl/script/LuaTables.h>

// An event that scripts read lists its members once, each with its getter. Its keys in files and its class in
// scripts follow from that list.

namespace Vorl
{

namespace
{

template<class Event>
void DescribeEvent( Type& described )
{
    TypeBuilder<Event> type( described );
    static constexpr const char* cKeys[] = { "argName1", "argName2", "argName3", "argName4", "argName5" };
    constexpr bool cHasOneMember = sizeof( Event ) == sizeof( EntityEventBase );
    auto add = [&, index = 0]( const char*, auto member ) mutable
    { type.Field( cHasOneMember ? "argName" : cKeys[index++], member ); };
    type.template Base<EntityEventBase>();
    Event::ListMembers( add );
}

template<class Value>
void Push( lua_State* state, const Value& value )
{
    if constexpr ( std::is_same_v<Value, Entity> || std::is_same_v<Value, StringHash> )
        lua_pushnumber( state, value.GetHash() );
    else if constexpr ( std::is_same_v<Value, Math::Vector3> )
        PushAsTable( state, value );
    else if constexpr ( std::is_same_v<Value, IdString> || std::is_same_v<Value, Math::Transform> )
        luabind::object( state, value ).push( state );
    else
        luabind::default_converter<Value>().apply( state, value );
}

/// The event that a method is called for. Anything else is an error of the script.
template<class Event>
const Event& GetSelf( lua_State* state )
{
    luabind::default_converter<const Event&> converter;
    if ( converter.match( state, LUABIND_DECORATE_TYPE( const Event& ), 1 ) < 0 )
        luaL_error( state, "%s expected", GetTypeName<Event>() );
    return converter.apply( state, LUABIND_DECORATE_TYPE( const Event& ), 1 );
}

/// A plain function of Lua's, which compiles in a fraction of the time of one of luabind's. Its upvalue is the
/// member.
template<class Event, class Member>
int GetMember( lua_State* state )
{
    const auto member = *static_cast<Member*>( lua_touserdata( state, lua_upvalueindex( 1 ) ) );
    Push( state, GetSelf<Event>( state ).*member );
    return 1;
}

template<class Event>
void BindEvent( lua_State* state )
{
    luabind::module(
        state )[luabind::class_<Event>( GetTypeName<Event>() ).def( "__tostring", &ToLuaText<Event> )];
    lua_getglobal( state, GetTypeName<Event>() );
    auto add = [state]<class Member>( const char* getter, Member member )
    {
        ::new ( lua_newuserdata( state, sizeof( member ) ) ) Member( member );
        lua_pushcclosure( state, &GetMember<Event, Member>, 1 );
        lua_setfield( state, -2, getter );
    };
    Event::ListMembers( add );
    lua_pop( state, 1 );
}

template<class... Events>
bool FileScriptEvents()
{
    ( GetLuaRegistry().AddPusher( GetTypeHash<Events>(), &BindEvent<Events> ), ... );
    ( GetLuaRegistry().AddGetter( GetTypeHash<Events>(), &LuaGetter<const Events> ), ... );
    ( GetTypeRegistrar().File( cFactsOf<Events>, &DescribeEvent<Events>, std::source_location::current() ),
        ... );
    return FileEvents<Events...>();
}

} // namespace

static const bool s_filed = FileScriptEvents<AnimationMarkerReached, AnimationStateChangedEvent,
    AnimationStateProgressEvent, AttachEffectGroupRequest, DissolveEntityRequest, EnteredTriggerEvent,
    FadeEntityInRequest, FadeEntityOutRequest, LeftTriggerEvent, MoveEndEvent, PhysicsSleepEvent,
    RemoveEffectRequest, RemoveEffectsByGroupRequest, SetDatabaseFloatEntryRequest,
    SetDatabaseIntEntryRequest, SetDatabaseStringEntryRequest, ShockWaveEvent, SoundSynthesizedCreatedEvent,
    SpawnEffectGroupRequest, SpawnEffectGroupWithTransformRequest>();

} // namespace Vorl
