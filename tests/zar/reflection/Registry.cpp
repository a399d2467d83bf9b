#include <vorl/reflection/TypeRegistry.h>

#include <thread>

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <support/ReportRecorder.h>
#include <vorl/data/PTree.h>
#include <vorl/math/Transform.h>
#include <vorl/reflection/ContainerTypes.h>
#include <vorl/reflection/NetPacketHeader.h>
#include <vorl/reflection/VertexElement.h>

using namespace Vorl;

static_assert( ToTypeHash( "AnimationEvalNode" ) == TypeHash( 0x0154EC77 ) );
static_assert( GetTypeHash<int>() == TypeHash( 0x95E97E5E ) );
static_assert( GetTypeHash<char16_t>() == TypeHash( 0x4005A41A ) );
static_assert( GetTypeHash<Math::Quaternion>() == TypeHash( 0xDE63ACAD ) );
static_assert( sizeof( NetPacketHeader ) == 20 );

TEST( TypeRegistry, BeginsWithTheNumbers )
{
    const TypeRegistry registry;
    std::vector<std::string> names;
    for ( const Type* type : registry.GetTypes() )
        names.push_back( type->GetName() );
    EXPECT_THAT( names, testing::ElementsAre( "bool", "char", "double", "float", "int", "int64", "int8",
                            "short", "uchar", "uint", "uint64", "ushort", "wchar" ) );
    EXPECT_EQ( registry.FindTypeByName( "int" ), registry.FindType( TypeHash( 0x95E97E5E ) ) );
    EXPECT_EQ( registry.FindTypeByName( "Int" ), nullptr );
}

TEST( TypeRegistry, MakesEachTypeOnceForAllThreads )
{
    TypeRegistry registry;
    constexpr int cThreads = 8;
    const Type* found[cThreads] = {};
    std::vector<std::thread> threads;
    for ( const Type*& type : found )
        threads.emplace_back(
            [&]
            {
                type = registry.GetType<Map<UtfString, Vector<Deque<int>>>>();
                EXPECT_EQ( registry.FindTypeByName( "Pair_String_Vector_Deque_int" )->GetFields().size(), 2 );
            } );
    for ( std::thread& thread : threads )
        thread.join();
    EXPECT_THAT( found, testing::Each( found[0] ) );
}

TEST( TypeRegistrar, ReportsAHashFiledTwiceAndRunsTheFirstOnce )
{
    static int s_runs;
    s_runs = 0;
    ReportRecorder reports;
    TypeRegistrar registrar;
    const TypeHash hash = ToTypeHash( "StickKey" );
    EXPECT_FALSE( registrar.registerType( hash, []( TypeRegistry& ) { ++s_runs; } ) );
    EXPECT_TRUE( registrar.registerType( hash, []( TypeRegistry& ) { s_runs = 100; } ) );
    EXPECT_EQ( reports.TakeAssertions(), Texts{ "ERROR: possible type collision!" } );

    TypeRegistry registry;
    registrar.RunAll( registry );
    registrar.RunAll( registry );
    EXPECT_EQ( s_runs, 1 );
}

namespace
{

/// The types of this and the lower modules, all described.
class FiledTypes : public testing::Test
{
protected:
    FiledTypes() { GetTypeRegistrar().RunAll( m_registry ); }

    const Type& Find( const char* name ) const { return *m_registry.FindTypeByName( name ); }

    /// The fields by their place, each as "name:type".
    std::string Describe( const char* name ) const
    {
        std::map<std::int64_t, std::string> fields;
        for ( const auto& [key, field] : Find( name ).GetFields() )
            fields[field.GetOffset()] =
                std::string( field.GetName() ) + ":" + field.GetType()->GetName() + " ";
        std::string text;
        for ( const auto& [offset, field] : fields )
            text += field;
        return text;
    }

    ReportRecorder m_reports;
    TypeRegistry m_registry;
};

} // namespace

TEST_F( FiledTypes, HaveTheFieldsThatFilesName )
{
    const std::pair<const char*, const char*> cCases[] = {
        { "Quaternion", "w:float x:float y:float z:float " },
        { "HollowSphere", "r_min:float r_max:float center:Vector3 " },
        { "Transform", "orientation:Quaternion position:Vector3 scale:Vector3 " },
        { "LogicTimeDelta", "logic_dt:float logic_time:int64 " },
        { "Timer", "timePassed:float timeLimit:float " },
        { "PTree", "children:List_Pair_StringPTree attributes:Map_StringString value:String " },
        { "NativeFilePath", "path:String " },
        { "NetPacketHeader", "typeHash:uint size:uint flags:ushort pckId:ushort nextPckId:ushort "
                             "subConnId:ushort channelId:ushort dummy:ushort " },
        { "Matrix4", "" },
    };
    for ( const auto& [name, fields] : cCases )
        EXPECT_EQ( Describe( name ), fields ) << name;
}

TEST_F( FiledTypes, AreFlaggedByTheirKind )
{
    EXPECT_EQ( Find( "String" ).GetFlags(), 0 );
    EXPECT_EQ( Find( "IdString" ).GetFlags(), 0 );
    EXPECT_EQ( Find( "WideString" ).GetFlags(), TF_STRUCT );
    EXPECT_EQ( Find( "Vector3" ).GetFlags(), TF_STRUCT | TF_SEALED );
}

TEST_F( FiledTypes, OfferTheirEnumeratorsByName )
{
    const EnumInfo& semantics = Find( "VertexElementSemantic" ).GetEnumInfo();
    ASSERT_EQ( semantics.m_values.size(), 9 );
    EXPECT_EQ( semantics.m_values[0].name, "VES_POSITION" );
    EXPECT_EQ( *semantics.FindValue( "VES_TANGENT" ), 9 );
    EXPECT_EQ( semantics.FindName( 0 ), nullptr );
    EXPECT_EQ( semantics.m_underlyingType, m_registry.GetType<int>() );
    EXPECT_EQ( *Find( "VertexElementType" ).GetEnumInfo().FindName( 17 ), "VET_BYTE4N" );
    EXPECT_EQ( *Find( "Interpolation" ).GetEnumInfo().FindValue( "EaseInOutBounce" ), 30 );
    EXPECT_FALSE( Find( "int" ).IsEnum() );
}
