#include <vorl/entity/CompContainer.h>

#include <gtest/gtest.h>

#include <engine/entity/TestComponents.h>
#include <support/ReportRecorder.h>
#include <vorl/data/PTree.h>
#include <vorl/io/MemoryStream.h>
#include <vorl/serialization/BinarySerializer.h>
#include <vorl/serialization/TextSerializer.h>

namespace Vorl
{

struct BadgeComponent
{
    int rank = 1;

    static void Describe( TypeBuilder<BadgeComponent>& type ) { type.Field( "rank", &BadgeComponent::rank ); }
};

namespace
{

class CompContainerTest : public testing::Test
{
protected:
    CompContainerTest()
    {
        static const bool s_filed = FileTypes<BadgeComponent>();
        static_cast<void>( s_filed );
        GetTypeRegistrar().RunAll( GetTypeRegistry() );
        m_container.AddComponent<Points>()->points = 7;
        m_container.AddComponent<BadgeComponent>()->rank = 3;
    }

    ReportRecorder m_reports;
    CompContainer m_container;
};

TEST_F( CompContainerTest, HoldsOneValueOfEachType )
{
    CompContainer copy = m_container;
    EXPECT_FALSE( copy.AddComponent<Points>() );
    EXPECT_EQ( copy.FindComponent<Points>()->points, 7 );
    EXPECT_NE( copy.FindComponent<Points>(), m_container.FindComponent<Points>() );
    EXPECT_FALSE( copy.FindComponent<Label>() );
    EXPECT_FALSE( copy.AddComponent( ToTypeHash( "Nothing" ) ) );
    EXPECT_EQ( m_reports.TakeAssertions(), Texts{ "type" } );
}

TEST_F( CompContainerTest, IsStoredByTheNamesOfItsTypes )
{
    PTree tree;
    TextSerializer( tree, SerializationArchive::Mode::Writing ).Serialize( "components", m_container );
    Texts names;
    for ( const auto& [name, value] : tree.GetChild( "components" ) )
        names.push_back( name.c_str() );
    EXPECT_EQ( names, ( Texts{ "BadgeComponent", "Points" } ) );

    CompContainer loaded;
    EXPECT_TRUE( TextSerializer( tree ).Serialize( "components", loaded ) );
    EXPECT_EQ( loaded.FindComponent<Points>()->points, 7 );
    EXPECT_EQ( loaded.FindComponent<BadgeComponent>()->rank, 3 );

    MemoryStream stream;
    BinarySerializer( stream, SerializationArchive::Mode::Writing ).SerializeValue( m_container );
    stream.Seek( 0, SeekOrigin::Start );
    CompContainer fromBytes;
    EXPECT_TRUE(
        BinarySerializer( stream, SerializationArchive::Mode::Reading ).SerializeValue( fromBytes ) );
    EXPECT_EQ( fromBytes.FindComponent<BadgeComponent>()->rank, 3 );
}

TEST_F( CompContainerTest, KnowsComponentsByTheirDescriptions )
{
    const Type* const badge = GetTypeRegistry().FindType( GetTypeHash<BadgeComponent>() );
    EXPECT_EQ( ResolveComponentType( "BadgeComponent" ), badge );
    EXPECT_EQ( ResolveComponentType( "BadgeDesc" ), badge );
    EXPECT_EQ( ResolveComponentType( "BadgeComponentDesc" ), badge );
    EXPECT_FALSE( ResolveComponentType( "Badge" ) );
}

} // namespace
} // namespace Vorl
