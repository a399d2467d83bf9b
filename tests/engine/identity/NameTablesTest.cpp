#include <fstream>
#include <thread>

#include <support/ReportRecorder.h>
#include <support/TemporaryFolder.h>
#include <support/TextForm.h>
#include <vorl/identity/GraphCostIds.h>
#include <vorl/identity/TableFile.h>
#include <vorl/identity/TypeIds.h>
#include <vorl/vfs/DiskArchive.h>
#include <vorl/vfs/Vfs.h>
#include <vorl/vfs/VfsScope.h>

using namespace Vorl;
using namespace testing;

TEST( NameIdTable, GivesEachNameOneIdUntilItIsFull )
{
    NameIdTable table( 1, 4 );
    EXPECT_TRUE( table.Add( 2, "road" ) );
    EXPECT_FALSE(
        table.Add( 2, "mud" ) || table.Add( 3, "road" ) || table.Add( 0, "mud" ) || table.Add( 4, "mud" ) );
    EXPECT_EQ( table.GetOrAddId( "water" ), 1 );
    EXPECT_EQ( table.ToText( 0b11111 ), "water|road" );
    EXPECT_EQ( table.GetOrAddId( "mud" ), 3 );
    EXPECT_EQ( table.GetOrAddId( "water" ), 1 );
    EXPECT_EQ( table.GetOrAddId( "lava" ), std::nullopt );
    EXPECT_EQ( NameIdTable( table ).FindId( "mud" ), 3 );
    EXPECT_EQ( table.FindName( -1 ), nullptr );
}

TEST( NameIdTable, ThreadsAddAndLookUpAtOnce )
{
    NameIdTable table( 0, 64 );
    const auto work = [&]
    {
        for ( int i = 0; i < 64; ++i )
        {
            const std::string name = "a name that is too long to be kept in place " + std::to_string( i );
            EXPECT_EQ( table.GetOrAddId( name ), i );
            EXPECT_THAT( table.ToText( ~0ull ).c_str(), HasSubstr( name ) );
        }
    };
    const std::jthread threads[] = { std::jthread( work ), std::jthread( work ), std::jthread( work ) };
}

TEST( TableFile, IsReadThroughTheFileSystemAndMissedInOneLine )
{
    ReportRecorder reports;
    TemporaryFolder folder;
    std::ofstream( folder / "kinds.kvp" ) << "types\n{\nunit\nbuilding\nunit\n}";
    Vfs vfs;
    vfs.AddAndWait( VfsMountRequest{ .mounts = { { "", MakeShared<DiskArchive>( folder / "" ) } } } );
    const VfsScope scope( vfs );

    TypeIds types;
    types.Read( TableFile( "kinds.kvp" ) );
    EXPECT_EQ( types.GetTypeId( "building" ), TypeId( 2 ) );
    reports.TakeLines();
    EXPECT_FALSE( TableFile( "absent.kvp" ).HasChildren() );
    EXPECT_THAT( reports.TakeLines(), ElementsAre( HasSubstr( "no `absent.kvp`" ) ) );

    for ( int i = 3; i < 64; ++i )
        EXPECT_EQ( types.AddType( std::to_string( i ) ), TypeId( i ) );
    EXPECT_EQ( types.AddType( "more" ), TypeId::NONE );
    EXPECT_THAT( reports.TakeAssertions(), ElementsAre( HasSubstr( "'more'" ) ) );
}

TEST( TypeIds, MasksAndTheirTexts )
{
    ReportRecorder reports;
    for ( const char* name : { "unit", "building", "flying" } )
        TypeIds::Instance().AddType( name );
    EXPECT_EQ( ParseTypeMask( "flying|unit" ), 0b1010 );
    EXPECT_EQ( ParseTypeMask( "" ), 0 );
    EXPECT_EQ( ParseTypeMask( "unti|building", true ), 0b100 );
    EXPECT_EQ( FormatTypeMask( 0b1010 ), "unit|flying" );
    EXPECT_EQ( FormatTypeMask( 0xFFFFFFFF ), "" );
    EXPECT_THAT( reports.TakeAssertions(), IsEmpty() );

    EXPECT_EQ( ParseTypeMask( "unti|building" ), 0b100 );
    EXPECT_EQ( FormatTypeMask( 0b11 ), "|unit" );
    EXPECT_THAT( reports.TakeAssertions(),
        ElementsAre( "ERROR: trying to use type: 'unti' which is not present in `scripts/types.kvp`",
            "ERROR: there is not type with id=0!" ) );

    PriorityTypeMask priorities{ { TypeId( 3 ), TypeId::NONE }, { { TypeId( 3 ), 8 } } };
    const PriorityTypeMask loaded = Reloaded( priorities );
    EXPECT_EQ( loaded.type_vec, priorities.type_vec );
    EXPECT_EQ( loaded.type_map, priorities.type_map );
}

TEST( GraphCostIds, HasRoomFor31Names )
{
    ReportRecorder reports;
    for ( std::uint32_t id = 1; id < 32; ++id )
        EXPECT_EQ( GraphCostIds::GetOrRegisterId( "cost" + std::to_string( id ) ), id );
    EXPECT_EQ( GraphCostIds::GetId( "cost7" ), 7 );
    EXPECT_EQ( GraphCostIds::GetId( "more" ), 0 );
    EXPECT_EQ( GraphCostIds::GetName( 31 ), "cost31" );
    Vector<UtfString> names( 1 );
    GraphCostIds::GetNames( names );
    EXPECT_THAT( names, AllOf( SizeIs( 32 ), Contains( "cost1" ) ) );
    EXPECT_THROW( GraphCostIds::GetOrRegisterId( "more" ), AbortReported );
    EXPECT_THROW( GraphCostIds::GetName( 0 ), AbortReported );
}
