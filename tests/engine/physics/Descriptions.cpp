#include "PhysicsTest.h"

#include <vorl/data/PTree.h>
#include <vorl/data/PTreeReaderKvp.h>
#include <vorl/physics/CharacterControllerComponent.h>
#include <vorl/physics/PhysicsGroupIds.h>
#include <vorl/physics/PhysicsMaterials.h>
#include <vorl/physics/physx/PhysxUtils.h>
#include <vorl/serialization/TextSerializer.h>

using namespace Vorl;
using testing::ElementsAre;
using testing::HasSubstr;

namespace
{

using PhysicsDescriptions = PhysicsTest;

PTree Parse( const std::string& text )
{
    PTree tree;
    EXPECT_TRUE( PTreeReaderKvp( tree ).Read( text ) );
    return tree;
}

template<class T>
T Read( const std::string& fields, T value = {} )
{
    const PTree tree = Parse( "it\n{\n" + fields + "\n}\n" );
    TextSerializer( tree ).Serialize( "it", value );
    return value;
}

template<class T>
std::string Written( T value, const std::string& key )
{
    PTree tree;
    TextSerializer( tree, SerializationArchive::Mode::Writing ).Serialize( "it", value );
    return tree.GetValue( "it." + key, "(missing)" ).c_str();
}

} // namespace

TEST_F( PhysicsDescriptions, KindsAndFlagsAreTexts )
{
    for ( const auto& [flags, text] : { std::pair{ 3, "dynamic" }, { 5, "static" }, { 4, "kinematic" },
              { 0, "unknown" }, { 8, "unknown" } } )
        EXPECT_EQ( Written( PhysicsObjectDesc{ .create_flags = std::uint8_t( flags ) }, "type" ), text );
    for ( const auto& [text, flags] : { std::pair{ "type dynamic", 2 }, { "type Static", 5 }, { "", 5 } } )
        EXPECT_EQ( Read( text, PhysicsObjectDesc{ .create_flags = 5 } ).create_flags, flags );

    const auto trigger = Read<PhysicsBoxShape>( "flags trigger" );
    EXPECT_EQ( Written( trigger, "flags" ), "trigger" );
    EXPECT_EQ( Read( "flags Trigger", trigger ).flags, 0 );
    EXPECT_EQ( Read( "", trigger ).flags, 1 );

    for ( const char* text : { "", "type capsule" } )
        EXPECT_EQ( Read<CharacterControllerDesc>( text ).type, 0u );
    EXPECT_EQ( Read<CharacterControllerDesc>( "type Capsule" ).type, 1u );
    EXPECT_EQ( Written( CharacterControllerDesc{ .type = 7 }, "type" ), "cube" );
}

TEST_F( PhysicsDescriptions, AShapeGoesByItsClass )
{
    const auto object = Read<PhysicsObjectDesc>( "Shapes\n{\nPhysicsBoxShape\n{\ntype 5\nx 2\ny 4\nz "
                                                 "6\n}\nPhysicsPlaneShape\n{\ngroup_id unit\n}\n}" );
    ASSERT_EQ( object.Shapes.size(), 2u );
    EXPECT_EQ( ToPxGeometry( *object.Shapes[0] )->get<physx::PxBoxGeometry>()->halfExtents,
        ( physx::PxVec3{ 1, 2, 3 } ) );
    EXPECT_EQ( ToPxGeometry( *object.Shapes[1] )->getType(), physx::PxGeometryType::ePLANE );
    EXPECT_EQ( object.Shapes[1]->group_id, 4 );
    EXPECT_FALSE( ToPxGeometry( PhysicsShape() ) );
    for ( const float size : { 0.f, -1.f, INFINITY, NAN } )
    {
        EXPECT_FALSE( ToPxGeometry( *MakeBox( { 1, size, 1 } ) ) );
        EXPECT_THAT( reports.TakeAssertions(), ElementsAre( HasSubstr( "PhysicsBoxShape is left out" ) ) );
    }
}

TEST_F( PhysicsDescriptions, ABodyWithoutShapeOrSizeIsToldWhenItIsRead )
{
    reports.TakeLines();
    Read<PhysicsDesc>( "objects\n{\nPhysicsObjectDesc\n{\ntype dynamic\n}\nPhysicsObjectDesc\n{\nShapes\n{\n"
                       "PhysicsBoxShape\n{\nx 2\nz 6\n}\nPhysicsPlaneShape\n{\n}\n}\n}\n}" );
    EXPECT_THAT( reports.TakeLines(), ElementsAre( HasSubstr( "without `Shapes`" ),
                                          HasSubstr( "PhysicsBoxShape of a PhysicsObjectDesc" ) ) );
}

TEST_F( PhysicsDescriptions, GroupsAreNamesOfWhichFilesMayMisspellOne )
{
    EXPECT_EQ( Read<CharacterControllerDesc>( "collide_mask \"unit||world\"" ).collide_mask, 0b10001u );
    EXPECT_EQ( Written( CharacterControllerDesc{ .collide_mask = 255 }, "collide_mask" ),
        "world|world_blocker|debris|ghost|unit" );
    EXPECT_EQ( Written( PhysicsObjectDesc(), "group_id" ), "" );
    EXPECT_EQ( Read<PhysicsObjectDesc>( "group_id \"\"" ).group_id, cNoPhysicsGroup );

    for ( const char* text : { "group_id nobody", "Shapes\n{\nPhysicsBoxShape\n{\ngroup_id nobody\n}\n}" } )
    {
        Read<PhysicsObjectDesc>( text );
        EXPECT_THAT( reports.TakeAssertions(),
            ElementsAre( HasSubstr( "Invalid physics group: nobody not inside collision matrix!" ) ) );
    }

    const PhysicsGroupIds& groups = *PhysicsGroupIds::GetInstance();
    EXPECT_EQ( groups.FindGroupId( "nobody" ), 0 );
    EXPECT_THAT( [&] { groups.GetGroupId( "nobody" ); },
        testing::ThrowsMessage<AbortReported>(
            "Invalid physics group: nobody not inside collision matrix!" ) );
}

TEST_F( PhysicsDescriptions, WhatIsWrongInAMatrixIsReportedAndTheRestCounts )
{
    std::string text = "world \"group_31|typo\"\n";
    for ( int id = 2; id <= 32; ++id )
        text += "group_" + std::to_string( id ) + " \"\"\n";
    const PhysicsGroupIds groups( Parse( text ) );
    EXPECT_THAT( reports.TakeAssertions(), ElementsAre( HasSubstr( "group_32" ), HasSubstr( "typo" ) ) );
    EXPECT_EQ( groups.GetGroupId( "group_31" ), 31 );
    EXPECT_EQ( groups.GetMeetingMask( 0 ), 1u << 31 );
    EXPECT_EQ( groups.GetMeetingMask( 1 ), ~0u );
}

TEST_F( PhysicsDescriptions, AnUnknownMaterialIsReportedAndEmpty )
{
    const auto rubber = Read<PhysicsObjectDesc>( "physics_material rubber" );
    EXPECT_EQ( GetPhysicsMaterial( rubber.physics_material ).restitution, 0.9f );
    EXPECT_EQ( Written( rubber, "physics_material" ), "rubber" );
    EXPECT_EQ( Written( CharacterControllerDesc(), "physics_material" ), "default" );
    EXPECT_EQ( Written( PhysicsObjectDesc{ .physics_material = "jelly" }, "physics_material" ), "" );
    EXPECT_EQ( Read( "physics_material jelly", rubber ).physics_material, IdString() );
    EXPECT_THAT( reports.TakeAssertions(), ElementsAre( HasSubstr( "jelly" ) ) );
}
