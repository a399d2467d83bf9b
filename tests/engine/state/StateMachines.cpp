#include <lua.hpp>

#include <vorl/component/AnimationEvents.h>
#include <vorl/component/DatabaseComponent.h>
#include <vorl/data/PTree.h>
#include <vorl/script/LuaRegistry.h>
#include <vorl/serialization/TextSerializer.h>
#include <vorl/state/GameplayStateMachine.h>
#include <vorl/state/StateMachineSystem.h>
#include <vorl/world/World.h>

#include "../blueprint/BlueprintTest.h"

namespace Vorl
{
namespace
{

using testing::ElementsAre;
using testing::HasSubstr;

/// Notes '+' for its entry, '.' for each execution and '-' for its exit.
struct NotingState : SelfAware<NotingState, GameplayState>
{
    UtfString notes;

    void OnEnter() override { notes.append( "+" ); }

    void OnExecute( float ) override { notes.append( "." ); }

    void OnExit() override { notes.append( "-" ); }

    static void Describe( TypeBuilder<NotingState>& type )
    {
        type.Base<GameplayState>().Field( "notes", &NotingState::notes );
    }
};

const bool s_filed = FileTypes<NotingState>();

/// The states "a" and "b" note their callbacks, and then do what `Then( state )` says.
constexpr char cPrelude[] = R"(
    function Note( text ) database:SetString( "notes", database:GetStringOrDefault( "notes", "" ) .. text ) end
    function Then() end
    for _, name in ipairs{ "a", "b" } do
        for key, sign in pairs{ enter = "+", execute = ".", exit = "-" } do
            getfenv( 1 )[name .. key] = function( self, state ) Note( name .. sign ); Then( name .. sign, state ) end
        end
        machine:AddState( name, { enter = name .. "enter", execute = name .. "execute", exit = name .. "exit" } )
    end
    machine:ChangeState( "a" )
)";

struct StateMachines : BlueprintTest
{
    StateMachines() { world.AddSystem<StateMachineSystem>(); }

    Entity Start( const std::string& script )
    {
        static int s_count = 0; // resources outlive a test
        const std::string name = "script" + std::to_string( ++s_count );
        Write<LuaScript>( name, cPrelude + script, ".lua" );
        const Entity ent = world.CreateEntity();
        world.AddComponent( ent, StateMachineComponent( name.c_str() ) );
        return ent;
    }

    Entity StartInCode( UniquePtr<GameplayState> state )
    {
        StateMachineComponent component;
        component.machine = MakeShared<GameplayStateMachine>();
        state->id = 7;
        component.machine->AddState( std::move( state ) );
        component.machine->SetCurrentState( 7 );
        const Entity ent = world.CreateEntity();
        world.AddComponent( ent, std::move( component ) );
        return ent;
    }

    void Run( int frames )
    {
        for ( int i = 0; i < frames; ++i )
            world.Update( 0.25f, GetInlineExecutor() );
    }

    void SaveAndLoad()
    {
        PTree tree;
        TextSerializer writer( tree, TextSerializer::Mode::Writing );
        ASSERT_TRUE( world.Save( writer ) );
        TextSerializer reader( std::as_const( tree ) );
        ASSERT_TRUE( world.Load( reader ) );
    }

    std::string GetNotes( Entity ent )
    {
        return world.GetComponent<DatabaseComponent>( ent )
            ->GetDatabase()
            .GetOrDefault<UtfString>( "notes", "" )
            .c_str();
    }

    World world;
};

TEST_F( StateMachines, ScriptsAreServedInOrderAndOutliveTheirFaults )
{
    const auto at = []( const std::string& moment, const std::string& deed )
    { return "function Then( moment, state ) if moment == '" + moment + "' then " + deed + " end end"; };

    const struct
    {
        std::string script;
        const char* notesOfFourUpdates;
        const char* report = nullptr;
        const char* secondReport = nullptr;
    } cases[] = { { "", "a+a.a.a." }, { at( "a.", "machine:ChangeState( 'b' )" ), "a+a.a-b+b." },
        { at( "a+", "machine:ChangeState( 'b' )" ), "a+a-b+b.b." },
        { at( "a.", "machine:ChangeState( 'a' )" ), "a+a.a-a+a." },
        { at( "a.", "machine:ChangeState( 'none' )" ), "a+a.a.a." }, { at( "a.", "state:Exit()" ), "a+a.a-" },
        { at( "a.", "state:Shutdown()" ), "a+a." }, { at( "a.", "machine:Deactivate()" ), "a+a.a-" },
        { at( "a.", "machine:ChangeState( 'b' ):Exit()" ), "a+a.a-" },
        { at( "a.", "state:Shutdown(); machine:ChangeState( 'b' )" ), "a+a.b+b." },
        { "machine:Deactivate()", "" }, { at( "a+", "state:SetDurationLimit( 0.5 )" ), "a+a.a.a-" },
        { at( "a+", "state:SetUpdateInterval( 0.5 )" ), "a+a." },
        { at( "a+", "Note( tostring( rawequal( state, machine:GetState( 'a' ) ) ) ); state:Shutdown()" ),
            "a+true" },
        { at( "a.", "machine:DeleteState( 'a' ); Note( state:GetDuration() )" ), "a+a.0.25",
            "m_stateToExecute" },
        { at( "a+", "error( {} )" ), "a+a.a.a.", "[LUA]" },
        { at( "a+", "local function f() return 1 + f() end; f()" ), "a+a.a.a.", "stack overflow" },
        { at( "a+", "state.Exit( machine )" ), "a+a.a.a.", "[LUA]" },
        { "local b = machine:GetState( 'b' ); machine:DeleteState( 'b' );" + at( "a+", "state.Exit( b )" ),
            "a+a.a.a.", "[LUA]" },
        { "machine:AddState( 'a', {} )", "a+a.a.a.", "already exists" },
        { "machine:AddState( 'c', { enter = function() end } )", "a+a.a.a.",
            "the `enter` of state `c` takes the name of a function" },
        { "machine:AddState( 'c', nil )", "a+a.a.a.", "[LUA]" },
        { "aenter = nil", "a.a.a.", "There is no `aenter`" }, { "aenter = 5", "a.a.a.", "[LUA]" },
        { "aexecute = nil", "a+", "There is no `aexecute`" },
        { "local _G = _G; aenter = nil; setmetatable( getfenv( 1 ), { __index = function( _, key ) "
          "if key == 'aenter' then _G.error( 'no such key' ) end return _G[key] end } )",
            "a.a.a.", "no such key", "There is no `aenter`" } };

    for ( const auto& tried : cases )
    {
        SCOPED_TRACE( tried.script );
        const Entity ent = Start( tried.script );
        Run( 4 );
        EXPECT_EQ( GetNotes( ent ), tried.notesOfFourUpdates );
        std::vector<testing::Matcher<std::string>> expected;
        for ( const char* report : { tried.report, tried.secondReport } )
            if ( report )
                expected.push_back( HasSubstr( report ) );
        EXPECT_THAT( reports.TakeAssertions(), testing::ElementsAreArray( expected ) );
        world.RemoveEntity( ent );
    }
}

TEST_F( StateMachines, WhatAScriptKeepsOfAnEntityOrAnEventThatIsGoneGivesAnError )
{
    const Entity first = Start( "_G.kept = { machine, database, machine:GetState( 'a' ) }\n"
                                "function AnimationMarkerReached( self, event ) kept[4] = event end" );
    Run( 1 );
    world.SendEventTo( first, AnimationMarkerReached{ { first }, "", "", "", "" } );
    Run( 1 );
    world.RemoveEntity( first );
    const Entity second =
        Start( R"(for i, method in ipairs{ "Deactivate", "GetIntKeys", "Exit", "GetMarkerName" } do
            Note( select( 2, pcall( function() kept[i][method]( kept[i] ) end ) ):match( "gone" ) )
        end
        _G.kept = nil; collectgarbage())" );
    Run( 1 );
    EXPECT_EQ( GetNotes( second ), "gonegonegonegonea+" );
}

TEST_F( StateMachines, ALoadedScriptEntersItsStateAgainAndLosesNoTimeChangeOrEvent )
{
    const std::pair<const char*, const char*> cases[] = { { "", "a+a.|a+!a.a.a." },
        { "if moment == 'a+' then state:SetDurationLimit( 0.75 ) end", "a+a.|a+!a.a.a-" },
        { "if moment == 'a+' then state:SetUpdateInterval( 0.5 ) end", "a+|a+!a.a." },
        { "if moment == 'a.' then machine:ChangeState( 'b' ) end", "a+a.|a+!a-b+b.b." },
        { "if moment == 'a.' then state:Exit() end", "a+a.|a+!a-" },
        { "if moment == 'a+' then state:Shutdown() end", "a+|!" } };
    for ( const auto& [deed, notes] : cases )
    {
        const Entity ent = Start( std::string( "function AnimationMarkerReached() Note( '!' ) end\n" ) +
                                  "function Then( moment, state ) " + deed + " end" );
        Run( 2 );
        const std::string before = GetNotes( ent );
        world.SendEventTo( ent, AnimationMarkerReached{ { ent }, "", "", "", "" } );
        SaveAndLoad();
        Run( 3 );
        EXPECT_EQ( GetNotes( ent ).insert( before.size(), "|" ), notes ) << deed;
        world.RemoveEntity( ent );
    }
}

TEST_F( StateMachines, OneMadeInCodeRefusesWhatDoesNotFitAndGoesOnAfterLoading )
{
    StateMachineComponent component;
    component.machine = MakeShared<GameplayStateMachine>();
    auto state = MakeUnique<NotingState>();
    state->id = 7;
    component.machine->AddState( std::move( state ) );
    component.machine->AddState( MakeUnique<State>() );
    component.machine->SetCurrentState( 7 );
    component.machine->SetCurrentState( 0 );
    EXPECT_THAT( reports.TakeAssertions(),
        ElementsAre( HasSubstr( "no GameplayState" ), HasSubstr( "no state with the id 0" ) ) );
    const Entity ent = world.CreateEntity();
    world.AddComponent( ent, StateMachineComponent( component ) );
    Run( 2 );

    SaveAndLoad();
    Run( 1 );
    const auto* loaded = dynamic_cast<NotingState*>(
        world.GetComponent<StateMachineComponent>( ent )->machine->GetState( 7 ) );
    ASSERT_TRUE( loaded );
    EXPECT_EQ( loaded->notes, "+.." );
    EXPECT_EQ( loaded->owner, ent );
    EXPECT_EQ( loaded->ownerContext, &world );
}

TEST_F( StateMachines, AStateMayRemoveItsOwnEntity )
{
    struct Leaving : GameplayState
    {
        void OnExecute( float ) override { static_cast<World*>( ownerContext )->RemoveEntity( owner ); }
    };

    const Entity ent = StartInCode( MakeUnique<Leaving>() );
    Run( 3 );
    EXPECT_FALSE( world.IsAlive( ent ) );
}

TEST_F( StateMachines, AStateThatThrowsStopsNoOtherAndIsToldOnce )
{
    struct Failing : GameplayState
    {
        explicit Failing( const char* called ) { name = called; }

        void OnExecute( float ) override { throw std::runtime_error( ++count < 4 ? "no way" : "no time" ); }

        int count = 0;
    };

    const Entity ents[] = { StartInCode( MakeUnique<NotingState>() ),
        StartInCode( MakeUnique<Failing>( "walk" ) ), StartInCode( MakeUnique<NotingState>() ) };
    for ( const char* name : { "walk", "swim" } )
        StartInCode( MakeUnique<Failing>( name ) );
    for ( const char* error : { "no way", "no time" } )
    {
        Run( 4 );
        EXPECT_THAT( reports.TakeAssertions(),
            testing::UnorderedElementsAre( "The state 'walk' failed: " + std::string( error ),
                "The state 'swim' failed: " + std::string( error ) ) );
    }
    world.GetComponent<StateMachineComponent>( ents[1] )->machine->SetCurrentState( 99 );
    EXPECT_THAT( reports.TakeAssertions(), ElementsAre( "There is no state with the id 99" ) );
    for ( const Entity ent : { ents[0], ents[2] } )
        EXPECT_EQ( dynamic_cast<NotingState&>(
                       *world.GetComponent<StateMachineComponent>( ent )->machine->GetState( 7 ) )
                       .notes,
            "+......." );
}

/// A game's own function for scripts.
World* s_world = nullptr;
const bool s_pushed = ( GetLuaRegistry().AddPusher( ToTypeHash( "RemoveAll" ),
                            []( lua_State* lua )
                            {
                                lua_register( lua, "RemoveAll",
                                    []( lua_State* )
                                    {
                                        Vector<Entity> all;
                                        s_world->Visit<const StateMachineComponent>(
                                            [&]( Entity ent, const auto& ) { all.push_back( ent ); } );
                                        for ( const Entity ent : all )
                                            s_world->RemoveEntity( ent );
                                        return 0;
                                    } );
                            } ),
    true );

TEST_F( StateMachines, AScriptMayRemoveItsOwnEntityAndThoseAfterIt )
{
    s_world = &world;
    for ( const char* script : { "RemoveAll() Note( 'alone' )",
              "function Then( at ) if at == 'a.' then RemoveAll() Note( at ) end end" } )
    {
        for ( int i = 0; i < 3; ++i )
            Start( script );
        Run( 4 );
    }
}

TEST_F( StateMachines, NamesThatNobodyAsksForAreToldOnce )
{
    const Entity first = Start( "function AnimationMarkerReachd() end function Help() end "
                                "machine:AddState( 'c', { exekute = 'Help' } )" );
    const IdString script = world.GetComponent<const StateMachineComponent>( first )->script;
    world.GetComponent<StateMachineComponent>( first )->stateName = "d";
    world.AddComponent( world.CreateEntity(), StateMachineComponent( script ) );
    reports.TakeLines();
    Run( 2 );
    EXPECT_THAT(
        reports.TakeLines(), testing::IsSupersetOf( { HasSubstr( "`exekute`" ), HasSubstr( "no state `d`" ),
                                 HasSubstr( "`AnimationMarkerReached` is one" ) } ) );
    world.AddComponent( world.CreateEntity(), StateMachineComponent( script ) );
    Run( 2 );
    EXPECT_THAT( reports.TakeLines(), ElementsAre() );
}

TEST_F( StateMachines, TheSameErrorIsToldOnceUntilTheScriptIsEdited )
{
    const Entity first =
        Start( "function Then( moment ) if moment == 'a.' then error( 'no way for ' .. entity, 0 ) end end" );
    const IdString script = world.GetComponent<const StateMachineComponent>( first )->script;
    world.AddComponent( world.CreateEntity(), StateMachineComponent( script ) );
    Run( 4 );
    EXPECT_THAT( reports.TakeAssertions(), ElementsAre( HasSubstr( "no" ) ) );

    ResourceManager::Instance()->Reload( script.GetStringHash(), GetTypeHash<LuaScript>() );
    Texts again;
    for ( int i = 0; i < 1000 && again.empty(); ++i, again = reports.TakeAssertions() )
    {
        std::this_thread::sleep_for( std::chrono::milliseconds( 5 ) );
        Run( 1 );
    }
    EXPECT_THAT( again, ElementsAre( HasSubstr( "no" ) ) );
}

} // namespace
} // namespace Vorl
