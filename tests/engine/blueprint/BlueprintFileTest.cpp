#include <engine/blueprint/BlueprintTest.h>

#include <support/Eventually.h>
#include <support/Unfold.h>
#include <vorl/data/PTree.h>
#include <vorl/data/PTreeWriterKvp.h>
#include <vorl/io/MemoryStream.h>
#include <vorl/resource/ResourceHandle.h>
#include <vorl/serialization/TextSerializer.h>
#include <vorl/world/TransformComponent.h>

using namespace Vorl;
using testing::ElementsAre;
using testing::HasSubstr;

using BlueprintFileTest = BlueprintTest;

TEST_F( BlueprintFileTest, HoldsComponentsChildrenAndABase )
{
    Write( "file_base", "EntityBlueprint\n{\ncomponents\n{\nArmor\nPoints\n{\npoints 1\n}\n}\n}" );
    Write( "file_derived", R"(
        EntityBlueprint
        {
            name "file_derived"
            components
            {
                UnknownComponent
                {
                    size 3
                }
                LabelDesc
                {
                    text "by its description's name"
                }
            }
            base_blueprint "file_base"
            children
            {
                EntityTemplate
                {
                    components
                    {
                        Points
                        {
                            points 3
                        }
                    }
                }
            }
        } )" );
    const SharedPtr<EntityBlueprint> derived = GetBlueprint( "file_derived" );
    ASSERT_TRUE( derived );
    const EntityTemplate& source = derived->m_template;
    EXPECT_EQ( source.FindComponent<LabelComponent>( false )->text, "by its description's name" );
    EXPECT_EQ( source.FindComponent<Points>( false ), nullptr );
    EXPECT_EQ( source.FindComponent<Points>()->points, 1 );
    ASSERT_EQ( source.m_children.size(), 1 );
    EXPECT_EQ( source.m_children[0]->FindComponent<Points>()->points, 3 );
    EXPECT_EQ( ResourceHandle<EntityBlueprint>( "file_derived" ).Get(), derived );

    // Written, it reads as it stood, in an order of its own.
    derived->m_template.AddComponent<Armor>();
    derived->m_template.m_removedComponents.insert( GetTypeHash<Points>() );
    PTree tree;
    TextSerializer( tree, TextSerializer::Mode::Writing ).SerializeValue( *derived );
    MemoryStream text;
    PTreeWriterKvp( tree, false ).Write( text );
    EXPECT_EQ( std::string( text.GetData(), text.GetSize() ),
        "EntityBlueprint\n{\nname file_derived\n"
        "components\n{\nArmor\nLabelComponent\n{\ntext \"by its description's name\"\n}\n\n}\n\n"
        "base_blueprint file_base\n"
        "removed_components\n{\nTypeHash 2851120358\n}\n\n"
        "children\n{\nEntityTemplate\n{\ncomponents\n{\nPoints\n{\npoints 3\n}\n\n}\n\n"
        "base_blueprint\nremoved_components\nchildren\n}\n\n}\n\n}\n\n" );
}

TEST_F( BlueprintFileTest, FaultsAreReportedWithTheirPlace )
{
    const auto nested = []( int depth )
    {
        std::string text = "EntityBlueprint\n{\n";
        for ( int i = 0; i < depth; ++i )
            text += "children\n{\nEntityTemplate\n{\n";
        for ( int i = 0; i < depth; ++i )
            text += "}\n}\n";
        return text + "}";
    };

    const struct
    {
        const char* name;
        std::string text;
        const char* report;
    } cases[] = {
        { "fault_braces", "EntityBlueprint\n{\ncomponents\n{\n}", "line" },
        { "fault_empty", "", "there is no EntityBlueprint in it" },
        { "fault_value", "EntityBlueprint\n{\ncomponents\n{\nArmor\nPoints\n{\npoints many\n}\n}\n}",
            "EntityBlueprint.components.Points.points: `many` is no int" },
        { "fault_twice", "EntityBlueprint\n{\ncomponents\n{\nPoints\nPoints\n}\n}",
            "EntityBlueprint.components: `Points` is no component, or is there already" },
        { "fault_type", "EntityBlueprint\n{\ncomponents\n{\nNoComponent\n}\n}", "type" },
        { "fault_depth", nested( 100'000 ), "too many nested blocks" },
        { "fault_self", "EntityBlueprint\n{\nbase_blueprint fault_self\n}", "needs it as well" },
        { "fault_child",
            "EntityBlueprint\n{\nchildren\n{\nEntityTemplate\n{\nbase_blueprint fault_child\n}\n}\n}",
            "needs it as well" },
    };

    for ( const auto& [name, text, report] : cases )
    {
        Write( name, text );
        EXPECT_EQ( GetBlueprint( name ), nullptr );
        const Texts assertions = reports.TakeAssertions();
        EXPECT_THAT( assertions, testing::Contains( HasSubstr( report ) ) );
        const auto blueprint = std::static_pointer_cast<EntityBlueprint>(
            ResourceManager::Instance()->FindResource( StringHash( name ), GetTypeHash<EntityBlueprint>() ) );
        EXPECT_TRUE( blueprint->m_template.m_components.GetComponents().empty() );
        EXPECT_TRUE( blueprint->m_template.m_baseBlueprints.empty() );
        EXPECT_TRUE( blueprint->m_template.m_children.empty() );
        EXPECT_EQ( GetBlueprint( name ), nullptr );
        EXPECT_EQ( reports.TakeAssertions(), Texts() ) << "once more";
    }
}

TEST_F( BlueprintFileTest, SlipsAreToldAndDoNoHarm )
{
    Write( "file_slips", "\xEF\xBB\xBF"
                         "EntityBlueprint\n{\ncomponets\n{\nPoints\n}\nchildren\n{\nnull\nEntityTemplate\n}\n"
                         "removed_components\n{\nTypeHash Points\n}\n}" );
    const SharedPtr<EntityBlueprint> blueprint = GetBlueprint( "file_slips" );
    ASSERT_TRUE( blueprint );
    EXPECT_EQ( blueprint->m_template.m_children.size(), 1 );
    EXPECT_EQ( blueprint->m_template.m_removedComponents, FlatSet<TypeHash>{ GetTypeHash<Points>() } );
    EXPECT_THAT( reports.TakeAssertions(), ElementsAre( HasSubstr( "`null`" ) ) );
    EXPECT_THAT( reports.TakeLines(), testing::Contains( HasSubstr( "`componets` means nothing" ) ) );
}

TEST_F( BlueprintFileTest, TurnsNeedNotBeExact )
{
    const auto getTurn = [this]( const char* name, const std::string& orientation )
    {
        Write( name, "EntityBlueprint\n{\ncomponents\n{\nTransformComponent\n{\norientation { " +
                         orientation + " }\n}\n}\n}" );
        return GetBlueprint( name )->m_template.FindComponent<TransformComponent>()->local.orientation;
    };
    EXPECT_EQ( getTurn( "turn_rough", R"(w "3" y "4")" ), Math::Quaternion( 0.6f, 0, 0.8f, 0 ) );
    reports.TakeLines();
    EXPECT_EQ( getTurn( "turn_none", R"(w "0")" ), Math::Quaternion() );
    EXPECT_THAT(
        reports.TakeLines(), testing::Contains( HasSubstr( "`orientation` of a TransformComponent" ) ) );
}

TEST_F( BlueprintFileTest, FollowsItsBases )
{
    const auto points = []( int points ) {
        return "EntityBlueprint\n{\ncomponents\n{\nPoints\n{\npoints " + std::to_string( points ) +
               "\n}\n}\n}";
    };
    Write( "edited_base", points( 1 ) );
    Write( "edited_middle", "EntityBlueprint\n{\nbase_blueprint edited_base\n}" );
    Write( "edited_leaf", "EntityBlueprint\n{\nbase_blueprint edited_middle\n}" );
    const auto read = []
    { return GetBlueprint( "edited_leaf" )->m_template.FindComponent<Points>()->points; };
    EXPECT_EQ( read(), 1 );
    for ( const int edit : { 2, 3 } )
    {
        Write( "edited_base", points( edit ) );
        EXPECT_TRUE( Eventually( [&] { return read() == edit; } ) );
    }
}

TEST_F( BlueprintFileTest, ComesWhenItsBrokenBaseIsMended )
{
    Write( "mended_base", "EntityBlueprint\n{" );
    Write( "mended_leaf", "EntityBlueprint\n{\nbase_blueprint mended_base\n}" );
    ResourceHandle<EntityBlueprint> leaf( "mended_leaf" );
    EXPECT_EQ( leaf.Get(), nullptr );
    EXPECT_FALSE( reports.TakeAssertions().empty() );
    Write( "mended_base", "EntityBlueprint\n{\n}" );
    EXPECT_TRUE( Eventually( [&] { return leaf.Get(); } ) );
}

TEST_F( BlueprintFileTest, StaysAsItWasWhenAnEditLeadsBackToIt )
{
    const auto write = [&]( const char* name, const std::string& rest )
    { Write( name, Unfold( "EntityBlueprint { components { Points { points 1 } }" + rest + "}" ) ); };
    write( "ring", "" );
    write( "ring_leaf", "base_blueprint ring" );
    write(
        "ring_twig", "base_blueprint ring_leaf; children { EntityTemplate { base_blueprint ring_leaf } }" );
    const SharedPtr<EntityBlueprint> former = GetBlueprint( "ring" );
    ASSERT_TRUE( former && GetBlueprint( "ring_twig" ) );

    for ( const std::string base : { "ring", "ring_leaf", "ring_twig" } )
        for ( const std::string& edit :
            { "base_blueprint " + base, "children { EntityTemplate { base_blueprint " + base + "} }" } )
        {
            write( "ring", edit );
            Texts told;
            EXPECT_TRUE( Eventually( [&] { return !( told = reports.TakeAssertions() ).empty(); } ) );
            EXPECT_THAT(
                told, ElementsAre( HasSubstr( "`" + base + "`, which it needs, needs it as well" ) ) );
            EXPECT_EQ( GetBlueprint( "ring" ), former );
        }

    // The way back can be mended at either end.
    write( "ring_leaf", "" );
    EXPECT_TRUE( Eventually( [&] { return GetBlueprint( "ring" ) != former; } ) );
}

TEST_F( BlueprintFileTest, DoesWithoutAMissingBaseUntilThatComes )
{
    Write( "file_orphan", "EntityBlueprint\n{\nbase_blueprint file_none\ncomponents\n{\nPoints\n}\n}" );
    const SharedPtr<EntityBlueprint> blueprint = GetBlueprint( "file_orphan" );
    ASSERT_TRUE( blueprint );
    EXPECT_TRUE( blueprint->m_template.m_baseBlueprints.empty() );
    EXPECT_NE( blueprint->m_template.FindComponent<Points>(), nullptr );
    EXPECT_EQ( reports.TakeAssertions(),
        Texts{ "Invalid blueprint used as base: 'file_none', entity blueprint is missing?" } );

    Write( "file_none", "EntityBlueprint\n{\ncomponents\n{\nLabelComponent\n}\n}" );
    EXPECT_TRUE( Eventually( []
        { return GetBlueprint( "file_orphan" )->m_template.FindComponent<LabelComponent>() != nullptr; } ) );
}
