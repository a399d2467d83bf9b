#include <vorl/reflection/ContainerTypes.h>

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <support/ReportRecorder.h>

using namespace Vorl;
using testing::AllOf;
using testing::ElementsAre;
using testing::HasSubstr;

namespace
{

struct Hull
{
    int strength;

    static void Describe( TypeBuilder<Hull>& type ) { type.Field( "strength", &Hull::strength ); }
};

namespace Chestnut
{

/// Has the size of the other.
struct Hull
{
    float thickness;

    static void Describe( TypeBuilder<Hull>& type ) { type.Field( "thickness", &Hull::thickness ); }
};

} // namespace Chestnut

struct Mast
{
};

struct Cargo
{
};

struct Wake
{
};

struct Boat : Hull
{
    Mast mast;
    Mast spareMast;
    Map<int, Vector<SharedPtr<Cargo>>> holds;
    Wake wake;
    Wake* followed;
    Wake written;

    static bool SerializeWake( SerializationArchive&, Wake& ) { return true; }

    static void Describe( TypeBuilder<Boat>& type )
    {
        type.Base<Hull>();
        type.Field( "mast", &Boat::mast );
        type.Field( "spareMast", &Boat::spareMast );
        type.Field( "holds", &Boat::holds );
        type.Field( "wake", &Boat::wake ).Flags( FF_RUN_TIME );
        type.Field( "followed", &Boat::followed );
        type.Field( "written", &Boat::written ).Serializer<&SerializeWake>();
    }
};

struct Fleet
{
    Vector<UniquePtr<Boat>> boats;
};

struct MovedFleet
{
    MovedFleet( MovedFleet&& ) = default;

    Vector<UniquePtr<Boat>> boats;
};

static_assert( CopiedInVain<Fleet, decltype( Fleet::boats )> );
static_assert( !CopiedInVain<MovedFleet, decltype( MovedFleet::boats )> );

class Mistakes : public testing::Test
{
protected:
    template<class T>
    void File()
    {
        m_registrar.File( cFactsOf<T>, &DescribeType<T>, std::source_location::current() );
    }

    ReportRecorder m_reports;
    TypeRegistrar m_registrar;
    TypeRegistry m_registry;
};

} // namespace

TEST_F( Mistakes, StoredStructsThatNobodyFiledAreReportedOnce )
{
    File<Boat>();
    m_registrar.RunAll( m_registry );
    m_registrar.RunAll( m_registry );
    EXPECT_THAT( m_reports.TakeAssertions(),
        testing::UnorderedElementsAre( HasSubstr( "`Hull` is stored as the base of `Boat`" ),
            HasSubstr( "`Mast` is stored as the field" ),
            HasSubstr( "`Cargo` is stored as an element of `Vector_Cargo2`" ) ) );
}

TEST_F( Mistakes, TwoClassesOfOneNameAreReportedAndKeptApart )
{
    File<Hull>();
    File<Chestnut::Hull>();
    m_registrar.RunAll( m_registry );
    EXPECT_THAT(
        m_reports.TakeAssertions(), ElementsAre( "ERROR: possible type collision!",
                                        AllOf( HasSubstr( ")::Hull` (" ), HasSubstr( "Chestnut::Hull` (" ),
                                            HasSubstr( "Mistakes.cpp" ) ) ) );
    EXPECT_EQ( m_registry.FindTypeByName( "Hull" ), m_registry.GetType<Hull>() );
    EXPECT_FALSE( m_registry.GetType<Hull>()->FindField( "thickness" ) );
    EXPECT_TRUE( m_registry.GetType<Chestnut::Hull>()->FindField( "thickness" ) );
}

TEST_F( Mistakes, TwoClassesOfOneNameAreNoticedInsideContainers )
{
    EXPECT_NE( m_registry.GetType<Vector<Hull>>(), m_registry.GetType<Vector<Chestnut::Hull>>() );
    EXPECT_THAT( m_reports.TakeAssertions(), ElementsAre( HasSubstr( "Chestnut::Hull` (" ) ) );
}

TEST_F( Mistakes, TwoSpellingsOfOneTypeAreNone )
{
    EXPECT_EQ( m_registry.GetType<long>(), m_registry.GetType<long long>() );
    EXPECT_EQ( m_registry.GetType<Vector<SharedPtr<Hull>>>()->GetHash(),
        m_registry.GetType<Vector<SharedPtr<const Hull>>>()->GetHash() );
    EXPECT_EQ( m_reports.TakeAssertions(), Texts{} );
}
