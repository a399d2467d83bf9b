#include <vorl/script/LuaRegistry.h>

#include <gtest/gtest.h>
#include <lua.hpp>

#include <support/ReportRecorder.h>
#include <vorl/data/Database.h>
#include <vorl/reflection/TypeBuilder.h>
#include <vorl/reflection/TypeInstance.h>
#include <vorl/script/LuaBinding.h>

using namespace Vorl;

namespace
{

struct Engine
{
    float power = 1.5f;

    static void Describe( TypeBuilder<Engine>& type ) { type.Field( "power", &Engine::power ); }
};

struct Ship
{
    UtfString name = "Argo";
    int crew = 50;
    Engine engine;
    SharedPtr<Engine> spare;

    static void Describe( TypeBuilder<Ship>& type )
    {
        type.Field( "name", &Ship::name );
        type.Field( "crew", &Ship::crew );
        type.Field( "engine", &Ship::engine );
        type.Field( "spare", &Ship::spare );
    }
};

const bool s_filed = FileTypes<Engine, Ship>();

/// A Lua state with every class bound.
class LuaTest : public testing::Test
{
protected:
    LuaTest()
    {
        GetTypeRegistrar().RunAll( GetTypeRegistry() );
        luaL_openlibs( m_state );
        GetLuaRegistry().BindClasses( m_state );
    }

    ~LuaTest() override { lua_close( m_state ); }

    template<class T>
    void SetGlobal( const char* name, T* object )
    {
        PushToLua( m_state, { GetTypeRegistry().GetType<T>(), object } );
        lua_setglobal( m_state, name );
    }

    /// What an expression gives, as text.
    std::string Evaluate( const std::string& expression )
    {
        const std::string chunk = "return tostring( ( " + expression + " ) )";
        const bool failed = luaL_loadstring( m_state, chunk.c_str() ) || lua_pcall( m_state, 0, 1, 0 );
        const std::string text = lua_tostring( m_state, -1 );
        lua_pop( m_state, 1 );
        return ( failed ? "error: " : "" ) + text;
    }

    lua_State* m_state = luaL_newstate();
    ReportRecorder m_reports;
};

} // namespace

TEST_F( LuaTest, ReadsAndSetsTheFieldsOfAnyDescribedStruct )
{
    Ship ship;
    SetGlobal( "ship", &ship );
    const std::pair<const char*, const char*> cCases[] = {
        { "ship:GetField( 'name' ):GetValue()", "Argo" },
        { "ship:GetField( 'engine' ):GetField( 'power' ):GetValue()", "1.5" },
        { "ship:GetField( 'crew' ):SetValue( '12' )", "true" },
        { "ship:GetField( 'crew' ):SetValue( 'many' )", "false" },
        { "ship:GetField( 'sail' )", "nil" },
        // A pointer that points nowhere is there, but holds nothing.
        { "ship:GetField( 'spare' ) == nil", "false" },
        { "ship:GetField( 'spare' ):GetField( 'power' )", "nil" },
        { "ship:GetField( 'spare' ):GetValue()", "nil" },
        { "ship:GetField( 'spare' ):SetValue( '1' )", "false" },
    };
    for ( const auto& [expression, result] : cCases )
        EXPECT_EQ( Evaluate( expression ), result ) << expression;
    EXPECT_EQ( ship.crew, 12 );
    EXPECT_EQ( Evaluate( "ship" ).find( "TypeInstance:0x" ), 0 );
}

TEST_F( LuaTest, UsesDatabasesByTheirOwnClass )
{
    Database database;
    database.Set( "stage", 3 );
    SetGlobal( "db", &database );
    const std::pair<const char*, const char*> cCases[] = {
        { "db:GetInt( 'stage' )", "3" },
        { "db:HasFloat( 'stage' )", "false" },
        { "db:GetFloatOrDefault( 'speed', 2.5 )", "2.5" },
        { "db:SetString( 'name', 'a\\0b' )", "nil" },
        { "#db:GetString( 'name' )", "3" },
        { "db:GetStringKeys()[1]", "name" },
        { "db:RemoveKey( 'stage' )", "true" },
        { "#db:GetIntKeys()", "0" },
        { "db:GetStringOrDefault( 'stage', 'none' )", "none" },
    };
    for ( const auto& [expression, result] : cCases )
        EXPECT_EQ( Evaluate( expression ), result ) << expression;
    EXPECT_EQ( Evaluate( "db" ).find( "Database:0x" ), 0 );
}

TEST_F( LuaTest, GetsNilForNull )
{
    SetGlobal<Ship>( "ship", nullptr );
    SetGlobal<Database>( "db", nullptr );
    EXPECT_EQ( Evaluate( "ship == nil and db == nil" ), "true" );
}

TEST( LuaRegistry, BindsEachTypeOnceAndKeepsTheLastGetter )
{
    static int s_bound;
    s_bound = 0;
    const TypeHash hash = ToTypeHash( "StickKey" );
    const LuaRegistry::Getter second = []( lua_State*, void* ) {};
    LuaRegistry registry;
    for ( const LuaRegistry::Getter getter : { LuaRegistry::Getter(), second } )
    {
        registry.AddPusher( hash, []( lua_State* ) { ++s_bound; } );
        registry.AddGetter( hash, getter );
    }
    lua_State* state = luaL_newstate();
    registry.BindClasses( state );
    lua_close( state );
    EXPECT_EQ( s_bound, 1 );
    EXPECT_EQ( registry.FindGetter( hash ), second );
}

TEST( LuaRegistry, BindsBasesBeforeWhatDerivesFromThem )
{
    struct Turbine : Engine
    {
    };

    struct Jet
        : Ship
        , Turbine
    {
    };

    using luabind::class_;
    LuaRegistry registry;
    registry.AddPusher(
        GetTypeHash<Jet>(),
        []( lua_State* state ) { luabind::module( state )[class_<Jet, Turbine>( "Jet" )]; }, typeid( Jet ) );
    registry.AddPusher(
        GetTypeHash<Turbine>(),
        []( lua_State* state ) { luabind::module( state )[class_<Turbine, Engine>( "Turbine" )]; },
        typeid( Turbine ) );
    registry.AddPusher(
        GetTypeHash<Engine>(),
        []( lua_State* state )
        { luabind::module( state )[class_<Engine>( "Engine" ).def_readonly( "power", &Engine::power )]; },
        typeid( Engine ) );

    lua_State* state = luaL_newstate();
    registry.BindClasses( state );
    Jet jet;
    LuaGetter<Jet>( state, &jet );
    lua_getfield( state, -1, "power" );
    EXPECT_EQ( lua_tonumber( state, -1 ), 1.5 );
    lua_close( state );
}
