#include <string>

#include <benchmark/benchmark.h>
#include <vorl/data/PTree.h>
#include <vorl/data/PTreeReaderKvp.h>
#include <vorl/data/PTreeWriterKvp.h>
#include <vorl/io/MemoryStream.h>

using namespace Vorl;

namespace
{

/// 10,000 objects of ten fields, as a saved world has them.
const PTree& World()
{
    static const PTree world = []
    {
        PTree tree;
        for ( int i = 0; i < 10000; ++i )
        {
            PTree& object = tree.AddChild( "GeometryComponent" );
            for ( const char* field : { "position", "orientation", "scale", "name", "blueprint", "team",
                      "health", "visible", "speed", "target" } )
                object.AddChild( field, std::to_string( i * 0.37 ) );
        }
        return tree;
    }();
    return world;
}

MemoryStream& WorldText()
{
    static MemoryStream text = []
    {
        MemoryStream stream;
        PTreeWriterKvp( World() ).Write( stream );
        return stream;
    }();
    return text;
}

void ReadKeyValueText( benchmark::State& state )
{
    MemoryStream& text = WorldText();
    for ( auto _ : state )
    {
        PTree tree;
        text.Seek( 0, SeekOrigin::Start );
        PTreeReaderKvp( tree ).Read( &text );
        benchmark::DoNotOptimize( tree );
    }
    state.SetBytesProcessed( state.iterations() * text.GetSize() );
}

BENCHMARK( ReadKeyValueText );

void WriteKeyValueText( benchmark::State& state )
{
    MemoryStream text;
    for ( auto _ : state )
    {
        text.Clear();
        PTreeWriterKvp( World() ).Write( text );
    }
    state.SetBytesProcessed( state.iterations() * text.GetSize() );
}

BENCHMARK( WriteKeyValueText );

/// What the tree alone costs, as a measure for the two.
void CopyTree( benchmark::State& state )
{
    for ( auto _ : state )
    {
        PTree tree = World();
        benchmark::DoNotOptimize( tree );
    }
    state.SetBytesProcessed( state.iterations() * WorldText().GetSize() );
}

BENCHMARK( CopyTree );

} // namespace
