#include <vorl/script/LuaRegistry.h>

#include <gtest/gtest.h>
#include <lua.hpp>

#include <support/ReportRecorder.h>
#include <vorl/data/Database.h>
#include <vorl/reflection/TypeBuilder.h>
#include <vorl/reflection/TypeInstance.h>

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
        const std::string chunk = "return tostring( " + expression + " )";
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
    EXPECT_EQ( Evaluate( "ship:GetField( 'name' ):GetValue()" ), "Argo" );
    EXPECT_EQ( Evaluate( "ship:GetField( 'crew' ):SetValue( '12' )" ), "true" );
    EXPECT_EQ( ship.crew, 12 );
    EXPECT_EQ( Evaluate( "ship:GetField( 'engine' ):GetField( 'power' ):GetValue()" ), "1.5" );
    EXPECT_EQ( Evaluate( "ship:GetField( 'crew' ):SetValue( 'many' )" ), "false" );
    EXPECT_EQ( ship.crew, 12 );
    EXPECT_EQ( Evaluate( "ship:GetField( 'sail' )" ), "nil" );
    EXPECT_EQ( Evaluate( "ship" ).find( "TypeInstance:" ), 0 );
}
