#include <thread>

#include <gtest/gtest.h>

#include <support/ReportRecorder.h>
#include <vorl/reflection/TypeBuilder.h>
#include <vorl/world/GroupSystem.h>
#include <vorl/world/LambdaSystem.h>
#include <vorl/world/SystemExecutor.h>
#include <vorl/world/World.h>

namespace Vorl
{
namespace
{

struct Apple
{
};

struct Pear
{
};

/// Notes down when systems run.
struct Notes
{
    std::mutex mutex;
    std::string text;

    void Add( const std::string& note )
    {
        const std::lock_guard lock( mutex );
        text += note + " ";
    }

    std::string Take() { return std::exchange( text, {} ); }
};

class TestSystem : public System
{
public:
    TestSystem( const char* name, Notes& notes, std::vector<const char*> after = {} )
        : m_name( name )
        , m_notes( notes )
    {
        for ( const char* other : after )
            RunAfter( other );
    }

    using System::SetAccess;

    const char* GetName() const override { return m_name; }

    void Update( float ) override
    {
        m_notes.Add( m_name );
        if ( function )
            function();
    }

    void Deinit() override { m_notes.Add( std::string( "end:" ) + m_name ); }

    std::function<void()> function;

private:
    const char* m_name;
    Notes& m_notes;
};

class SystemSchedulerTest : public testing::Test
{
protected:
    SystemSchedulerTest() { InitTaskScheduler(); }

    ~SystemSchedulerTest() override { ShutdownTaskScheduler(); }

    /// A system that works on no components, unless some are given.
    TestSystem& Add( const char* name, std::vector<const char*> after = {}, const ComponentMask& written = {},
        const ComponentMask& read = {} )
    {
        TestSystem& system = world.AddSystem<TestSystem>( name, notes, std::move( after ) );
        system.SetAccess( written, read );
        return system;
    }

    std::string Run()
    {
        world.Update( 0 );
        return notes.Take();
    }

    ReportRecorder reports;
    Notes notes; // which the world needs to its end
    World world;
};

TEST_F( SystemSchedulerTest, RunsSystemsAfterThoseThatTheyName )
{
    Add( "C", { "B", "A" } );
    Add( "B", { "A" } );
    Add( "A" );
    EXPECT_EQ( Run(), "A B C " );
    Add( "D", { "missing", "C" } );
    EXPECT_EQ( Run(), "A B C D " );
    EXPECT_EQ( reports.TakeAssertions(), Texts{ "system" } );
}

TEST_F( SystemSchedulerTest, ASystemWaitsForEarlierOnesThatItConflictsWith )
{
    const ComponentMask apple = world.GetSignature<Apple>();
    Add( "first" );
    Add( "mover", { "first" }, apple );
    Add( "reader", {}, {}, apple );
    EXPECT_EQ( Run(), "first mover reader " );
}

TEST_F( SystemSchedulerTest, SystemsTakeTheirPlacesInWhateverOrderTheyAreAdded )
{
    struct PlacedSystem : TestSystem
    {
        PlacedSystem( const char* name, Notes& notes, SystemPlace itsPlace )
            : TestSystem( name, notes )
            , place( itsPlace )
        {
        }

        SystemPlace GetSystemPlace() const override { return place; }

        const SystemPlace place;
    };

    world.AddSystem<PlacedSystem>( "triggers", notes, SystemPlace::Triggers );
    world.AddSystem<TestSystem>( "behind triggers", notes );
    world.AddSystem<PlacedSystem>( "physics", notes, SystemPlace::Physics );
    world.AddSystem<TestSystem>( "behind physics", notes );
    world.AddSystem<PlacedSystem>( "second physics", notes, SystemPlace::Physics );
    world.AddSystem<PlacedSystem>( "places", notes, SystemPlace::Transforms );
    EXPECT_EQ( Run(), "physics behind physics second physics places triggers behind triggers " );
}

TEST_F( SystemSchedulerTest, NamesOverruleTheOrderOfAddingOnlyWhereTheyMust )
{
    const ComponentMask apple = world.GetSignature<Apple>();
    const ComponentMask pear = world.GetSignature<Pear>();
    Add( "A", { "C" }, apple | pear );
    Add( "B", {}, apple );
    Add( "C", {}, pear );
    Add( "alone", {}, ~ComponentMask() );
    EXPECT_EQ( Run(), "C A B alone " );
}

TEST_F( SystemSchedulerTest, NoticesWhatChangesAfterTheFirstFrame )
{
    const ComponentMask apple = world.GetSignature<Apple>();
    GroupSystem& group = world.AddSystem<GroupSystem>();
    Add( "A" );
    Add( "B", { "A" }, apple );
    TestSystem& changing = Add( "C" );
    const auto run = [&]
    {
        world.Update( 0, GetInlineExecutor() );
        return notes.Take();
    };
    EXPECT_EQ( run(), "A C B " );
    changing.function = [&] { changing.SetAccess( apple, {} ); }; // while it runs
    EXPECT_EQ( run(), "A C B " );
    EXPECT_EQ( run(), "A B C " );
    group.AddSubSystem( MakeUnique<TestSystem>( "late", notes ) );
    EXPECT_EQ( run(), "late A B C " );

    auto& lambda = world.AddSystem<LambdaSystem>( "lambda", [&]( float ) { notes.Add( "lambda" ); } );
    lambda.SetAccess( {}, {} );
    EXPECT_EQ( run(), "late A lambda B C " );
    lambda.RunAfter( "C" );
    EXPECT_EQ( run(), "late A B C lambda " );
}

TEST_F( SystemSchedulerTest, RunsTheSystemsOfAGroupInOrder )
{
    Add( "last", { "group" } );
    auto group = MakeUnique<GroupSystem>();
    for ( const char* name : { "A", "B", "C" } )
    {
        auto system = MakeUnique<TestSystem>( name, notes );
        system->SetAccess( {}, {} );
        group->AddSubSystem( std::move( system ) );
    }
    world.AddSystem( std::move( group ), "group" );
    EXPECT_EQ( Run(), "A B C last " );
}

TEST_F( SystemSchedulerTest, ACircleIsReportedAndEverySystemRuns )
{
    Add( "A", { "B" } );
    Add( "B", { "A" } );
    EXPECT_EQ( Run(), "A B " );
    EXPECT_EQ( reports.TakeAssertions(), Texts{ "Systems run after each other in a circle: A" } );
}

TEST_F( SystemSchedulerTest, RunsSystemsBesideEachOtherUnlessOneWritesWhatTheOtherUses )
{
    const ComponentMask apple = world.GetSignature<Apple>();
    const ComponentMask pear = world.GetSignature<Pear>();
    // The two readers meet: neither could go on alone.
    std::atomic<int> readerCount = 0;
    const auto meet = [&]
    {
        ++readerCount;
        while ( readerCount < 2 )
            std::this_thread::yield();
    };
    std::atomic<bool> isWriting = false;
    const auto write = [&]
    {
        EXPECT_FALSE( isWriting.exchange( true ) );
        std::this_thread::sleep_for( std::chrono::milliseconds( 1 ) );
        isWriting = false;
    };
    Add( "writer1", {}, apple ).function = write;
    Add( "reader1", {}, {}, apple ).function = meet;
    Add( "reader2", {}, pear, apple ).function = meet;
    Add( "writer2", {}, apple ).function = write;
    for ( int i = 0; i < 20; ++i )
    {
        readerCount = 0;
        const std::string order = Run();
        EXPECT_TRUE(
            order == "writer1 reader1 reader2 writer2 " || order == "writer1 reader2 reader1 writer2 " )
            << order;
    }
}

TEST_F( SystemSchedulerTest, WhatIsRecordedHappensBeforeTheSystemsThatComeAfter )
{
    world.RegisterComponent<Apple>();
    const Entity ent = world.CreateEntity();
    const auto look = [&]
    { notes.Add( world.GetStore().GetComponent<const Apple>( ent ) ? "apple" : "none" ); };
    TestSystem& gardener = Add( "gardener" );
    gardener.function = [&] { gardener.GetCommandBuffer().AddComponent( ent, Apple() ); };
    Add( "neighbour", {}, world.GetSignature<Pear>() ).function = look;
    Add( "eater", { "gardener" } ).function = look;
    const std::string order = Run();
    EXPECT_TRUE( order == "gardener neighbour none eater apple " ||
                 order == "neighbour none gardener eater apple " ||
                 order == "neighbour gardener none eater apple " )
        << order;
}

TEST_F( SystemSchedulerTest, ASystemThatThrowsIsReportedAndTheFrameGoesOn )
{
    Add( "A" ).function = [] { throw std::runtime_error( "no fuel" ); };
    Add( "B", { "A" } );
    EXPECT_EQ( Run(), "A B " );
    EXPECT_EQ( reports.TakeAssertions(), Texts{ "ERROR: task failed: no fuel" } );
}

TEST_F( SystemSchedulerTest, ASystemCanGoOnWhenItsUpdateIsOver )
{
    struct Starter : TestSystem
    {
        using TestSystem::TestSystem;

        void Execute( float, SystemExecutor& executor ) override
        {
            GetDefaultTaskExecutor().Submit(
                [this, running = executor.GoOn()]
                {
                    std::this_thread::sleep_for( std::chrono::milliseconds( 5 ) );
                    TakeComponentAccess();
                    GetWorld().CheckAccess<Apple, const Pear>();
                    Update( 0 );
                } );
        }
    };

    world.AddSystem<Starter>( "starter", notes )
        .SetAccess( world.GetSignature<Apple>(), world.GetSignature<Pear>() );
    Add( "after", { "starter" } );
    EXPECT_EQ( Run(), "starter after " );
}

TEST_F( SystemSchedulerTest, SystemsEndWithWhatTheyHaveRecorded )
{
    {
        World shortLived;
        TestSystem& system = shortLived.AddSystem<TestSystem>( "A", notes );
        system.GetCommandBuffer().Record( [&]( World& ) { notes.Add( "recorded" ); } );
    }
    EXPECT_EQ( notes.Take(), "end:A recorded " );
}

} // namespace
} // namespace Vorl
