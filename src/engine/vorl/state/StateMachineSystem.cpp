#include <vorl/state/StateMachineSystem.h>

#include <algorithm>

#include <lua.hpp>

#include <vorl/base/EraseIf.h>
#include <vorl/component/DatabaseComponent.h>
#include <vorl/event/EntityEventBase.h>
#include <vorl/io/MemoryStream.h>
#include <vorl/io/Path.h>
#include <vorl/reflection/ContainerTypes.h>
#include <vorl/reflection/Explain.h>
#include <vorl/report/Message.h>
#include <vorl/report/Report.h>
#include <vorl/resource/ResourceNameRecorder.h>
#include <vorl/resource/ResourcePlugin.h>
#include <vorl/script/LuaRegistry.h>
#include <vorl/serialization/SerializationArchive.h>
#include <vorl/state/GameplayStateMachine.h>
#include <vorl/world/FileComponents.h>
#include <vorl/world/World.h>

namespace Vorl
{

StateMachineComponent::StateMachineComponent( const StateMachineComponent& other )
    : script( other.script )
    , stateName( other.stateName )
    , machine( other.machine ? std::shared_ptr<StateMachine>( CloneUnique( other.machine ) ) : nullptr )
{
}

void StateMachineComponent::Describe( TypeBuilder<StateMachineComponent>& type )
{
    Explain( type, "Runs a script, see [Scripts](#scripts)." );
    type.RestIsRunTime()
        .Field( "script", &StateMachineComponent::script )
        .Serializer<&SerializeResourceName<LuaScript, IdString>>();
    type.Field( "state_name", &StateMachineComponent::stateName )
        .Attribute<DescriptionAttribute>(
            "the state to begin with, in place of the one that the script chooses" );
    type.Field( "machine", &StateMachineComponent::machine ).Attribute<StateAttribute>();
}

bool StateMachineSystem::IsCurrent( Entity ent, const Run& run )
{
    const auto [component, values] =
        GetWorld().GetComponents<const StateMachineComponent, const DatabaseComponent>( ent );
    return component && component->runId == run.id && values &&
           &values->GetDatabase() == run.database.get() && !component->script.IsEmpty() &&
           m_scripts.Get( component->script ) == run.script;
}

// The same chunk for all, so that Lua optimises it once. Each run of it has its own table, set when it begins.
const LuaObject& StateMachineSystem::GetChunk( const SharedPtr<LuaScript>& script )
{
    Version& version = m_versions[script->GetNameId().GetStringHash()];
    if ( version.script != script )
    {
        m_host->ForgetErrors( script->GetNameId() );
        luaL_loadbuffer(
            m_host->GetState(), script->text.data(), script->text.size(), Message( "@", script->GetName() ) );
        version = { script, LuaObject( m_host, script->GetNameId() ) };
    }
    return version.chunk;
}

void StateMachineSystem::Start( Entity ent, const SharedPtr<LuaScript>& script )
{
    Run& run = *( m_runs[ent] = MakeUnique<Run>() );
    run.script = script;
    run.database = GetWorld().GetOrCreateComponent<DatabaseComponent>( ent )->ShareDatabase();
    StateMachineComponent& component = *GetWorld().GetComponent<StateMachineComponent>( ent );
    component.runId = run.id = ++m_lastRunId;
    const UtfString stateName = component.stateName;

    lua_State* const lua = m_host->GetState();
    lua_newtable( lua );
    const LuaObject& context = run.machine.context = LuaObject( m_host, script->GetNameId() );
    run.machineValue = context.Lend( Vorl::GetTypeHash<LuaStateMachine>(), &run.machine );
    run.databaseValue = context.Lend( Vorl::GetTypeHash<Database>(), run.database.get() );
    context.Push();
    lua_pushnumber( lua, ent.GetHash() );
    lua_setfield( lua, -2, "entity" );
    run.databaseValue.Push();
    lua_setfield( lua, -2, "database" );
    run.machineValue.Push();
    lua_setfield( lua, -2, "machine" );
    lua_newtable( lua );
    lua_pushvalue( lua, LUA_GLOBALSINDEX );
    lua_setfield( lua, -2, "__index" );
    lua_setmetatable( lua, -2 );
    lua_pop( lua, 1 );

    const LuaObject& chunk = GetChunk( script );
    chunk.Push();
    context.Push();
    lua_setfenv( lua, -2 );
    lua_pop( lua, 1 );
    chunk.Call( context, {} );
    if ( run.machine.FindState( stateName ) )
        run.machine.ChangeState( stateName );
    else if ( !stateName.empty() )
        context.LogOnce(
            Message( "there is no state `", stateName, "`, which `state_name` asks for" ).View() );
    if ( GetWorld().IsAlive( ent ) )
        Listen( ent, run );
}

/// But for one slip of the pen: a letter too many, too few or wrong, or two that are swapped.
static bool IsNearly( UtfStringView left, UtfStringView right )
{
    const auto same = std::mismatch( left.begin(), left.end(), right.begin(), right.end() );
    const auto sameEnd = std::mismatch( left.rbegin(), left.rend(), right.rbegin(), right.rend() );
    return std::size_t( same.first - left.begin() ) + ( sameEnd.first - left.rbegin() ) + 2 >=
           std::max( left.size(), right.size() );
}

/// A function that nobody calls because of a slip in its name.
static void TellOfMisspeltEvent( const LuaObject& script, UtfStringView name )
{
    const Type& base = *GetTypeRegistry().GetType<EntityEventBase>();
    for ( const Type* const type : GetTypeRegistry().GetTypes() )
        if ( IsNearly( name, type->GetName() ) && type->HasBase( &base ) &&
             GetLuaRegistry().FindGetter( type->GetHash() ) )
            script.LogOnce(
                Message( "`", name, "` is no event, but `", type->GetName(), "` is one" ).View() );
}

// Events wait for the update, which first empties the values of what is gone.
void StateMachineSystem::Listen( Entity ent, Run& run )
{
    lua_State* const lua = m_host->GetState();
    const bool areNamesChecked =
        std::exchange( m_versions[run.script->GetNameId().GetStringHash()].areNamesChecked, true );
    run.node.Connect( GetWorld().GetEventBus().m_entityBus, ent );
    run.machine.context.Push();
    for ( lua_pushnil( lua ); lua_next( lua, -2 ); lua_pop( lua, 1 ) )
    {
        if ( lua_type( lua, -2 ) != LUA_TSTRING || !lua_isfunction( lua, -1 ) )
            continue;
        const TypeHash hash = ToTypeHash( lua_tostring( lua, -2 ) );
        const Type* const type =
            GetLuaRegistry().FindGetter( hash ) ? GetTypeRegistry().FindType( hash ) : nullptr;
        if ( type )
            run.node.SubscribeById( hash, [&run, type]( const void* event )
                { run.events.emplace_back( type, CloneObject( *type, event ) ); } );
        else if ( !areNamesChecked )
            TellOfMisspeltEvent( run.machine.context, lua_tostring( lua, -2 ) );
    }
    lua_pop( lua, 1 );
}

/// So many errors of a state are told: their texts may be others in each frame.
static constexpr std::size_t cMaxToldErrors = 10;

// What a state throws is reported once, and all other machines go on.
void StateMachineSystem::UpdateInCode( StateMachine& machine, float seconds )
{
    try
    {
        machine.Update( seconds );
    }
    catch ( const std::exception& exception )
    {
        const State* const state = machine.TakeFailedState();
        const UtfString name = state ? state->name : UtfString();
        FlatSet<StringHash>& told =
            m_toldErrors[StringHash( Message( state ? typeid( *state ).name() : "", name ).View() )];
        if ( told.size() < cMaxToldErrors && told.insert( StringHash( exception.what() ) ).second )
            Assert( Message( "The state '", name, "' failed: ", exception.what() ) );
    }
}

void StateMachineSystem::Update( float deltaTime )
{
    World& world = GetWorld();
    EraseIf( m_runs, [this]( const auto& run ) { return !IsCurrent( run.first, *run.second ); } );
    Vector<Entity> entities;
    world.Visit<const StateMachineComponent>( [&]( Entity ent, const auto& ) { entities.push_back( ent ); } );
    for ( const Entity ent : entities )
    {
        const auto* const component = world.GetComponent<const StateMachineComponent>( ent );
        if ( !component ) // an earlier script has removed it
            continue;
        const IdString name = component->script;
        if ( !name.IsEmpty() && m_runs.count( ent ) == 0 && m_scripts.Get( name ) )
            Start( ent, m_scripts.Get( name ) );
        const auto found = m_runs.find( ent );
        if ( found == m_runs.end() )
            continue;
        Run& run = *found->second;
        const LuaObject& context = run.machine.context;
        for ( const auto& [type, event] : run.events )
            if ( const LuaObject handler = context.Get( Message( type->GetName() ) ) )
                handler.Call( context, context.Lend( ToTypeHash( type->GetName() ), event.get() ) );
        run.events.clear();
        run.machine.Update( deltaTime );
        if ( auto* const updated = world.GetComponent<StateMachineComponent>( ent ) )
            updated->stateName = run.machine.GetCurrentState();
    }

    // These may change the world, so each is looked up when its turn comes, and held until it is over.
    for ( const Entity ent : entities )
        if ( const auto* component = world.GetComponent<const StateMachineComponent>( ent );
             component && component->machine )
        {
            const SharedPtr<StateMachine> machine = component->machine;
            if ( auto* const owned = dynamic_cast<GameplayStateMachine*>( machine.get() ) )
                owned->SetOwner( ent, &world );
            UpdateInCode( *machine, deltaTime );
        }
}

using ProgressByEntity = FlatMap<Entity, LuaStateMachine::Progress>;

void StateMachineSystem::Save( SerializationArchive& archive )
{
    ProgressByEntity machines;
    for ( const auto& [ent, run] : m_runs )
        if ( IsCurrent( ent, *run ) )
            machines[ent] = run->machine.GetProgress();
    archive.Serialize( "machines", machines );
}

void StateMachineSystem::Load( SerializationArchive& archive )
{
    m_runs.clear();
    ProgressByEntity machines;
    archive.Serialize( "machines", machines );
    for ( const auto& [ent, progress] : machines )
        if ( const auto* const component = GetWorld().GetComponent<const StateMachineComponent>( ent );
             component && !component->script.IsEmpty() && m_scripts.Get( component->script ) )
        {
            Start( ent, m_scripts.Get( component->script ) );
            m_runs[ent]->machine.Resume( progress );
        }
}

namespace
{

/// Refuses a script with a syntax error, so that the one before it goes on.
struct LuaScriptPlugin final : ResourcePluginOf<LuaScript>
{
    LuaScriptPlugin()
        : ResourcePluginOf( { "lua" } )
    {
    }

    UtfString GetResourceName( UtfStringView path ) const override
    {
        return GetFileNameWithoutExtension( path );
    }

    bool Prepare( LuaScript& script, MemoryStream& file ) override
    {
        script.text = UtfStringView( file.GetData(), file.GetSize() );
        const std::unique_ptr<lua_State, void ( * )( lua_State* )> lua( luaL_newstate(), &lua_close );
        if ( luaL_loadbufferx(
                 lua.get(), script.text.data(), script.text.size(), Message( "@", script.GetName() ), "t" ) )
            throw std::runtime_error( lua_tostring( lua.get(), -1 ) );
        return true;
    }
};

} // namespace

static const bool s_filed = FileTypes<LuaScriptHolder>() && FileComponents<StateMachineComponent>() &&
                            FilePlainSystems<StateMachineSystem>() && FileResourcePlugin<LuaScriptPlugin>();

} // namespace Vorl
