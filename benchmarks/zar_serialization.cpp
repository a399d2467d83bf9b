#include <benchmark/benchmark.h>
#include <vorl/data/PTreeReaderKvp.h>
#include <vorl/data/PTreeWriterKvp.h>
#include <vorl/io/MemoryStream.h>
#include <vorl/reflection/ContainerTypes.h>
#include <vorl/serialization/BinarySerializer.h>
#include <vorl/serialization/TextSerializer.h>

using namespace Vorl;

namespace
{

struct Unit
{
    UtfString name;
    UtfString blueprint;
    float x = 0;
    float y = 0;
    float z = 0;
    float speed = 1;
    int health = 100;
    int team = 0;
    unsigned target = 0;
    bool visible = true;

    static void Describe( TypeBuilder<Unit>& type )
    {
        type.Field( "name", &Unit::name );
        type.Field( "blueprint", &Unit::blueprint );
        type.Field( "x", &Unit::x );
        type.Field( "y", &Unit::y );
        type.Field( "z", &Unit::z );
        type.Field( "speed", &Unit::speed );
        type.Field( "health", &Unit::health );
        type.Field( "team", &Unit::team );
        type.Field( "target", &Unit::target );
        type.Field( "visible", &Unit::visible );
    }
};

const bool s_filed = FileTypes<Unit>();

/// 100,000 objects of ten fields, as a saved world has them.
Vector<Unit>& World()
{
    static Vector<Unit> world = []
    {
        GetTypeRegistrar().RunAll( GetTypeRegistry() );
        Vector<Unit> units( 100000 );
        for ( int i = 0; i < int( units.size() ); ++i )
        {
            Unit& unit = units[i];
            unit.name = "unit_" + WriteValue( i );
            unit.blueprint = "soldiers.rifleman";
            unit.x = float( i ) * 0.37f;
            unit.y = float( i ) * -0.11f;
            unit.z = 1.5f;
            unit.target = i * 7919u;
        }
        return units;
    }();
    return world;
}

PTree ToTree()
{
    PTree tree;
    TextSerializer( tree, TextSerializer::Mode::Writing ).Serialize( "world", World() );
    return tree;
}

MemoryStream& WorldText()
{
    static MemoryStream text = []
    {
        MemoryStream stream;
        PTreeWriterKvp( ToTree() ).Write( stream );
        return stream;
    }();
    return text;
}

/// Objects to a property tree, and that to text.
void SaveText( benchmark::State& state )
{
    WorldText();
    MemoryStream text;
    for ( auto _ : state )
    {
        text.Clear();
        PTreeWriterKvp( ToTree() ).Write( text );
    }
    state.SetBytesProcessed( state.iterations() * text.GetSize() );
}

BENCHMARK( SaveText )->Unit( benchmark::kMillisecond );

void LoadText( benchmark::State& state )
{
    MemoryStream& text = WorldText();
    for ( auto _ : state )
    {
        PTree tree;
        text.Seek( 0, SeekOrigin::Start );
        PTreeReaderKvp( tree ).Read( &text );
        Vector<Unit> world;
        TextSerializer( tree ).Serialize( "world", world );
        benchmark::DoNotOptimize( world );
    }
    state.SetBytesProcessed( state.iterations() * text.GetSize() );
}

BENCHMARK( LoadText )->Unit( benchmark::kMillisecond );

/// The same without the text.
void WriteTree( benchmark::State& state )
{
    World();
    for ( auto _ : state )
        benchmark::DoNotOptimize( ToTree() );
    state.SetBytesProcessed( state.iterations() * WorldText().GetSize() );
}

BENCHMARK( WriteTree )->Unit( benchmark::kMillisecond );

void ReadTree( benchmark::State& state )
{
    const PTree tree = ToTree();
    for ( auto _ : state )
    {
        Vector<Unit> world;
        TextSerializer( tree ).Serialize( "world", world );
        benchmark::DoNotOptimize( world );
    }
    state.SetBytesProcessed( state.iterations() * WorldText().GetSize() );
}

BENCHMARK( ReadTree )->Unit( benchmark::kMillisecond );

void SaveBinary( benchmark::State& state )
{
    Vector<Unit>& world = World();
    MemoryStream data;
    for ( auto _ : state )
    {
        data.Clear();
        BinarySerializer( data, BinarySerializer::Mode::Writing ).SerializeValue( world );
    }
    state.SetBytesProcessed( state.iterations() * data.GetSize() );
}

BENCHMARK( SaveBinary )->Unit( benchmark::kMillisecond );

void LoadBinary( benchmark::State& state )
{
    MemoryStream data;
    BinarySerializer( data, BinarySerializer::Mode::Writing ).SerializeValue( World() );
    for ( auto _ : state )
    {
        data.Seek( 0, SeekOrigin::Start );
        Vector<Unit> world;
        BinarySerializer( data, BinarySerializer::Mode::Reading ).SerializeValue( world );
        benchmark::DoNotOptimize( world );
    }
    state.SetBytesProcessed( state.iterations() * data.GetSize() );
}

BENCHMARK( LoadBinary )->Unit( benchmark::kMillisecond );

} // namespace
