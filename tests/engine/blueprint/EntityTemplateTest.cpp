#include <engine/blueprint/BlueprintTest.h>

#include <vorl/io/MemoryStream.h>
#include <vorl/serialization/BinarySerializer.h>

using namespace Vorl;
using testing::ElementsAre;

struct EntityTemplateTest : testing::Test
{
    EntityTemplateTest()
    {
        GetTypeRegistrar().RunAll( GetTypeRegistry() );
        source.m_baseBlueprints = { first, second };
    }

    std::vector<TypeHash> GetTypes( bool withBases = true ) const
    {
        Vector<TypeHash> types;
        source.GetComponentTypes( types, withBases );
        return { types.begin(), types.end() };
    }

    ReportRecorder reports;
    SharedPtr<EntityBlueprint> first = MakeShared<EntityBlueprint>( "base" );
    SharedPtr<EntityBlueprint> second = MakeShared<EntityBlueprint>();
    EntityTemplate source;
};

TEST_F( EntityTemplateTest, TakesFromItsBasesWhatItLacks )
{
    first->m_template.AddComponent<Points>()->points = 1;
    second->m_template.AddComponent<Points>()->points = 2;
    second->m_template.AddComponent<LabelComponent>();
    EXPECT_EQ( source.FindComponent<Points>()->points, 1 );
    EXPECT_EQ( source.FindComponent<Points>( false ), nullptr );
    EXPECT_NE( source.FindComponent<LabelComponent>(), nullptr );

    source.AddComponent<Points>()->points = 3;
    EXPECT_EQ( source.AddComponent<Points>(), nullptr );
    EXPECT_EQ( source.FindComponent<Points>()->points, 3 );
    EXPECT_THAT(
        GetTypes(), testing::UnorderedElementsAre( GetTypeHash<Points>(), GetTypeHash<LabelComponent>() ) );
    EXPECT_THAT( GetTypes( false ), ElementsAre( GetTypeHash<Points>() ) );

    source.m_removedComponents.insert( GetTypeHash<LabelComponent>() );
    EXPECT_EQ( source.FindComponent<LabelComponent>(), nullptr );
    EXPECT_THAT( GetTypes(), ElementsAre( GetTypeHash<Points>() ) );
    EXPECT_NE( source.AddComponent<LabelComponent>(), nullptr );
    EXPECT_EQ( GetTypes().size(), 2 );

    EXPECT_EQ( source.AddComponent( ToTypeHash( "unknown" ) ), nullptr );
    EXPECT_EQ( reports.TakeAssertions(), Texts{ "type" } );
}

TEST_F( EntityTemplateTest, CopiesHaveTheirOwnComponentsAndShareTheRest )
{
    source.AddComponent<LabelComponent>()->text = "original";
    source.m_children.push_back( MakeShared<EntityTemplate>() );
    EntityTemplate copy = source;
    static_cast<LabelComponent*>( copy.m_components.FindComponent( GetTypeHash<LabelComponent>() ) )->text =
        "copy";
    EXPECT_EQ( source.FindComponent<LabelComponent>()->text, "original" );
    EXPECT_EQ( copy.m_children, source.m_children );

    first->m_template.m_children.push_back( MakeShared<EntityTemplate>() );
    EXPECT_THAT(
        source.GetChildren( true ), ElementsAre( source.m_children[0], first->m_template.m_children[0] ) );
    EXPECT_EQ( source.GetChildren( false ), source.m_children );

    const EntityBlueprint blueprint( *first );
    EXPECT_EQ( blueprint.GetName(), "base" );
    EXPECT_EQ( blueprint.m_template.m_children, first->m_template.m_children );
}

TEST_F( EntityTemplateTest, IsStoredInBinaryForm )
{
    EntityTemplate written;
    written.AddComponent<Points>()->points = 7;
    written.AddComponent<LabelComponent>()->text = "text";
    written.m_children.push_back( MakeShared<EntityTemplate>( written ) );
    MemoryStream stream;
    BinarySerializer( stream, BinarySerializer::Mode::Writing ).SerializeValue( written );

    EntityTemplate read;
    stream.Seek( 0, SeekOrigin::Start );
    EXPECT_TRUE( BinarySerializer( stream, BinarySerializer::Mode::Reading ).SerializeValue( read ) );
    EXPECT_EQ( read.FindComponent<Points>()->points, 7 );
    ASSERT_EQ( read.m_children.size(), 1 );
    EXPECT_EQ( read.m_children[0]->FindComponent<LabelComponent>()->text, "text" );
}
