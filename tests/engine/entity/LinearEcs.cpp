#include <vorl/entity/LinearEcs.h>

#include <random>

#include <gmock/gmock.h>

#include <engine/entity/TestComponents.h>
#include <support/ReportRecorder.h>
#include <vorl/io/MemoryStream.h>
#include <vorl/serialization/BinarySerializer.h>

namespace Vorl
{
namespace
{

TEST( LinearEcs, TellsWhatItsComponentsTake )
{
    GetTypeRegistrar().RunAll( GetTypeRegistry() );
    ReportRecorder reports;
    LinearEcs store;
    store.RegisterComponent<Points>();
    store.RegisterComponent<Label>();
    for ( int i = 0; i < 1000; ++i )
        store.CreateComponent<Points>( store.CreateEntity() );
    // A text that cannot be compressed to the half, but is smaller than all the points.
    std::mt19937 random( 1 );
    std::string text;
    while ( text.size() < 10 * 1024 )
        text += char( 'a' + random() % 26 );
    store.CreateComponent<Label>( store.CreateEntity() )->text = UtfString( text );
    reports.TakeLines();

    MemoryStream stream;
    BinarySerializer( stream, SerializationArchive::Mode::Writing ).SerializeValue( store );
    using testing::StartsWith;
    EXPECT_THAT(
        reports.TakeLines(), testing::ElementsAre( "------WORLD SNAPSHOP------",
                                 StartsWith( "Snapshot size: " ), StartsWith( "Label: 10 [kB], compressed " ),
                                 StartsWith( "Points: 1" ), "------WORLD SNAPSHOP------" ) );
}

} // namespace
} // namespace Vorl
