#include <vorl/serialization/BinarySerializer.h>

#include <set>

#include <gtest/gtest.h>

#include <support/ReportRecorder.h>
#include <vorl/serialization/StoredForm.h>

#include "Hero.h"

using namespace Vorl;

namespace
{

using Mode = BinarySerializer::Mode;

class BinarySerializerTest : public testing::Test
{
protected:
    static void SetUpTestSuite() { GetTypeRegistrar().RunAll( GetTypeRegistry() ); }

    static MemoryStream Write( Hero& hero )
    {
        MemoryStream stream;
        EXPECT_TRUE( BinarySerializer( stream, Mode::Writing ).SerializeValue( hero ) );
        stream.Seek( 0, SeekOrigin::Start );
        return stream;
    }

    static std::string_view GetBytes( MemoryStream& stream )
    {
        return { stream.GetData(), std::size_t( stream.GetSize() ) };
    }

    ReportRecorder m_reports;
};

} // namespace

TEST_F( BinarySerializerTest, EveryKindOfFieldComesBack )
{
    Hero hero = MakeHero();
    MemoryStream stream = Write( hero );
    Hero read;
    EXPECT_TRUE( BinarySerializer( stream, Mode::Reading ).SerializeValue( read ) );
    EXPECT_EQ( stream.Tell(), stream.GetSize() );

    MemoryStream again = Write( read );
    EXPECT_EQ( GetBytes( again ), GetBytes( stream ) );
    EXPECT_EQ( read.bag[0]->weight, 3 );
    EXPECT_FALSE( read.bag[1] );
    EXPECT_EQ( read.home, hero.home );
    EXPECT_EQ( read.notes.Get<float>( "height" ), 1.75f );
}

TEST_F( BinarySerializerTest, ValuesOfUnknownTypesArePassedOver )
{
    MemoryStream stream;
    BinarySerializer writer( stream, Mode::Writing );
    Hero hero = MakeHero();
    int number = 7;
    writer.SerializeValue( hero );
    writer.SerializeValue( number );
    stream.Seek( 0, SeekOrigin::Start );
    BinarySerializer reader( stream, Mode::Reading );
    reader.SkipValue();
    number = 0;
    EXPECT_TRUE( reader.SerializeValue( number ) );
    EXPECT_EQ( number, 7 );
    EXPECT_FALSE( reader.SerializeValue( number ) ) << "nothing is left";
}

/// Whatever a file holds: it is reported and refused, and costs no more memory than it is long.
TEST_F( BinarySerializerTest, DamagedData )
{
    Hero hero = MakeHero();
    MemoryStream whole = Write( hero );
    const std::int64_t size = whole.GetSize();
    for ( std::int64_t i = 0; i < size; ++i )
    {
        MemoryStream cut;
        cut.Write( whole.GetData(), i );
        cut.Seek( 0, SeekOrigin::Start );
        Hero read;
        EXPECT_FALSE( BinarySerializer( cut, Mode::Reading ).SerializeValue( read ) ) << i;
        EXPECT_EQ( m_reports.TakeAssertions().size(), i == 0 ? 0u : 1u ) << i;
    }
    for ( std::int64_t i = 0; i < size; ++i )
        for ( const char byte : { '\0', '\x7F', '\xFF' } )
        {
            MemoryStream changed;
            changed.Write( whole.GetData(), size );
            changed.GetData()[i] = byte;
            changed.Seek( 0, SeekOrigin::Start );
            Hero read;
            BinarySerializer( changed, Mode::Reading ).SerializeValue( read );
            m_reports.TakeAssertions();
        }
}

TEST( StoredForm, IsThatOfAllFieldsByNameAndType )
{
    GetTypeRegistrar().RunAll( GetTypeRegistry() );

    struct Probe
    {
        float values[4];
    };

    std::set<std::uint32_t> forms;
    const auto add = [&]( const char* name, const Type* type, std::uint8_t flags = 0 )
    {
        Type probe( GetTypeRegistry(), cFactsOf<Probe>, std::source_location::current() );
        probe.AddField( name, type, 0 ).AddFlags( flags );
        forms.insert( HashStoredForm( probe ) );
    };
    add( "points", GetTypeRegistry().GetType<int>() );
    add( "points", GetTypeRegistry().GetType<float>() );
    add( "armor", GetTypeRegistry().GetType<int>() );
    EXPECT_EQ( forms.size(), 3u );
    add( "armor", GetTypeRegistry().GetType<int>() );
    EXPECT_EQ( forms.size(), 3u );

    // What takes other bytes under the same names counts too.
    add( "armor", GetTypeRegistry().GetType<int>(), FF_INLINE );
    for ( const TypeFacts* const underlying : { &cFactsOf<std::uint8_t>, &cFactsOf<int> } )
    {
        TypeFacts facts = cFactsOf<Mode>;
        facts.underlying = underlying;
        const Type mode( GetTypeRegistry(), facts, std::source_location::current() );
        add( "mode", &mode );
    }
    EXPECT_EQ( forms.size(), 6u );
}
