#include <benchmark/benchmark.h>

#include <vorl/base/Lexical.h>
#include <vorl/gui/GuiManager.h>
#include <vorl/gui/definition/GuiImageDef.h>
#include <vorl/gui/definition/GuiTextLineDef.h>
#include <vorl/resource/ResourceManager.h>
#include <vorl/vfs/Vfs.h>

using namespace Vorl;

/// 1,000 rows of a group, three pictures and a text, of which ten move. The list of the frame before is held, as a
/// renderer would.
static void Frame( benchmark::State& state, bool anew )
{
    Vfs vfs;
    ResourceManager::Instance()->Initialize( &vfs );
    GuiManager gui;
    gui.GetMedia().findPicture = []( IdString ) { return GuiPicture{ { 16, 16 } }; };
    const auto def = MakeShared<GuiRootGroupDef>( "table" );
    def->size = { 1280, 720 };
    for ( int i = 0; i < 1000; ++i )
    {
        auto* row = def->CreateDef<GuiGroupDef>( WriteValue( i ) );
        row->offset = { float( i % 10 * 128 ), float( i / 10 * 7 ) };
        row->container_type = GuiGroup::cStackAlongX;
        for ( const char* name : { "a", "b", "c" } )
            row->CreateDef<GuiImageDef>( name )->material = "icon";
        row->CreateDef<GuiTextLineDef>( "text" )->content = UtfString( "Player " ) + WriteValue( i );
    }
    const GuiRootGroup& screen = gui.GetScene().AddScreen( def, "table", nullptr );

    SharedPtr<const GuiDrawList> held;
    for ( auto _ : state )
    {
        for ( std::size_t i = 0; i < 1000; i += 100 )
        {
            GuiItem& row = *screen.GetChildren()[i];
            row.SetOffset( -row.GetOffset() + Math::Vector2( 1 ) );
        }
        if ( anew )
            gui.GetScene().Invalidate();
        gui.Update( 1 / 60.0f );
        held = gui.GetDrawList();
    }
    ResourceManager::Instance()->Shutdown();
}

BENCHMARK_CAPTURE( Frame, TenMove, false )->Unit( benchmark::kMicrosecond );
BENCHMARK_CAPTURE( Frame, AllAnew, true )->Unit( benchmark::kMicrosecond );
