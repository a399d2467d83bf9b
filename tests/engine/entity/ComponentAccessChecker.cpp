#include <vorl/entity/ComponentAccessChecker.h>

#include <thread>

#include <gmock/gmock.h>

#include <engine/entity/TestComponents.h>
#include <support/ReportRecorder.h>
#include <vorl/config/ConfigVariable.h>
#include <vorl/entity/ComponentUser.h>

namespace Vorl
{
namespace
{

struct User : ComponentUser
{
    User( const char* name, ComponentMask read, ComponentMask readWrite )
        : m_name( name )
        , m_read( read )
        , m_readWrite( readWrite )
    {
    }

    const char* GetName() const override { return m_name; }

    ComponentMask GetReadMask() const override { return m_read; }

    ComponentMask GetReadWriteMask() const override { return m_readWrite; }

    const char* m_name;
    ComponentMask m_read;
    ComponentMask m_readWrite;
};

class ComponentAccessCheckerTest : public testing::Test
{
protected:
    ComponentAccessCheckerTest() { RegisterTestComponents( m_store ); }

    ~ComponentAccessCheckerTest() override
    {
        m_checker.SetThreadLocalAccess( {} );
        m_checker.SetThreadLocalReadAccess( {} );
    }

    ReportRecorder m_reports;
    Ecs m_store;
    ComponentAccessChecker m_checker{ m_store };
    const ComponentMask m_points = m_store.BuildComponentSignature<Points>();
    const ComponentMask m_label = m_store.BuildComponentSignature<Label>();
    const ComponentMask m_tag = m_store.BuildComponentSignature<Tag>();
};

TEST_F( ComponentAccessCheckerTest, GrantsWhatASystemClaims )
{
    const User system( "Mover", m_points, m_label );
    for ( int frame = 0; frame < 300; ++frame )
    {
        m_checker.BeginSystemAccess( system );
        m_checker.CheckReadAccess( m_points | m_label );
        m_checker.CheckWriteAccess( m_label );
        m_checker.EndSystemAccess( system );
    }
    m_checker.CheckReadAccess( {} );
    m_checker.CheckWriteAccess( {} );
    EXPECT_TRUE( m_reports.TakeAssertions().empty() );

    m_checker.BeginSystemAccess( system );
    m_reports.TakeLines();
    for ( int entity = 0; entity < 3; ++entity ) // of which each component is reported once
    {
        m_checker.CheckWriteAccess( m_points | m_label );
        m_checker.CheckReadAccess( m_points | m_tag );
        m_checker.CheckReadAccess( ~ComponentMask() );
    }
    EXPECT_THAT( m_reports.TakeLines(), testing::Contains( testing::HasSubstr( "`Mover` uses" ) ) );
    EXPECT_EQ( m_reports.TakeAssertions(),
        ( Texts{ "[ERROR] No access rights to read/write components ( local lock ): Points,",
            "[ERROR] No access rights to read/write components ( global lock ) : Points,",
            "[ERROR] No access rights to read components (local lock) : Tag,",
            "[ERROR] No access rights to read components ( global lock ) : Tag,",
            "[ERROR] No access rights to read components (local lock) : ALL",
            "[ERROR] No access rights to read components ( global lock ) : ALL" } ) );

    // Another thread has no part in it.
    std::thread( [&] { m_checker.CheckWriteAccess( m_label ); } ).join();
    EXPECT_EQ( m_reports.TakeAssertions(),
        Texts{ "[ERROR] No access rights to read/write components ( local lock ): Label," } );
    m_checker.EndSystemAccess( system );
    m_checker.SetThreadLocalReadAccess( m_points );
    m_checker.CheckReadAccess( m_points );
    EXPECT_EQ( m_reports.TakeAssertions(),
        Texts{ "[ERROR] No access rights to read components ( global lock ) : Points," } );
}

TEST_F( ComponentAccessCheckerTest, JudgesOneComponentAsItsMask )
{
    const User system( "Mover", {}, {} );
    for ( int given = 0; given < 16; ++given )
    {
        const auto maskIf = [&]( int bit ) { return given & bit ? m_label : ComponentMask(); };
        ComponentAccessChecker checker( m_store );
        checker.SetThreadLocalAccess( maskIf( 1 ) );
        checker.SetThreadLocalReadAccess( maskIf( 2 ) );
        checker.LockGlobalReadWriteMask( maskIf( 4 ), system );
        checker.LockGlobalReadMask( maskIf( 8 ) );
        checker.CheckReadAccess( m_label );
        checker.CheckWriteAccess( m_label );
        const Texts expected = m_reports.TakeAssertions();
        for ( const bool isWrite : { false, true } )
            checker.CheckAccess( m_store.GetComponentId<Label>(), isWrite );
        EXPECT_EQ( m_reports.TakeAssertions(), expected ) << given;
    }
}

TEST_F( ComponentAccessCheckerTest, FindsSystemsThatCollide )
{
    const User first( "First", {}, m_points | m_label );
    const User second( "Second", {}, m_label | m_tag );
    const User third( "Third", {}, m_label );
    m_checker.LockGlobalReadWriteMask( first.m_readWrite, first );
    m_checker.LockGlobalReadWriteMask( second.m_readWrite, second );
    m_checker.LockGlobalReadWriteMask( third.m_readWrite, third );
    const std::string text = "Read/write component mask locking collision. Colliding systems :";
    EXPECT_EQ( m_reports.TakeAssertions(), ( Texts{ text + "First Second", text + "Second Third" } ) );
    m_checker.UnlockGlobalReadWriteMask( m_label );
    m_checker.UnlockGlobalReadWriteMask( m_points | m_tag );
    EXPECT_TRUE( m_reports.TakeAssertions().empty() );
    m_checker.UnlockGlobalReadWriteMask( m_tag );
    EXPECT_EQ( m_reports.TakeAssertions(),
        Texts{ "( m_lockedGlobalReadWriteMask & readWriteCompMask ) == readWriteCompMask" } );
}

TEST_F( ComponentAccessCheckerTest, CanBeSwitchedOff )
{
    auto& variable = *GetConfigVarRegistry()->Find( "enable_components_access_checker" );
    variable.SetFromString( "0" );
    m_checker.CheckWriteAccess( m_points );
    variable.ResetToDefault();
    ComponentAccessChecker disabled( m_store, false );
    disabled.CheckWriteAccess( m_points );
    disabled.UnlockGlobalReadWriteMask( m_points );
}

} // namespace
} // namespace Vorl
