#include <set>
#include <thread>
#include <vector>

#include <gtest/gtest.h>
#include <support/ReportRecorder.h>

#include <vorl/base/SingletonFactory.h>

using namespace Vorl;

namespace
{

struct Inner
{
    int value = 7;
};

/// Takes its time, so that all threads ask for it before it exists.
struct Slow
{
    static inline std::atomic<int> s_made = 0;
    int value = 0;

    Slow()
    {
        std::this_thread::sleep_for( std::chrono::milliseconds( 20 ) );
        value = GetSingleton<Inner>()->value;
        ++s_made;
    }
};

struct Shape
{
    virtual ~Shape() = default;

    virtual int Corners() const { return 0; }
};

struct Square : Shape
{
    int corners;

    explicit Square( int corners )
        : corners( corners )
    {
    }

    int Corners() const override { return corners; }
};

} // namespace

TEST( SingletonFactory, ThreadsShareOneObject )
{
    std::vector<Slow*> seen( 8 );
    std::vector<std::thread> threads;
    for ( Slow*& mine : seen )
        threads.emplace_back( [&] { mine = GetSingleton<Slow>(); } );
    for ( std::thread& thread : threads )
        thread.join();
    EXPECT_EQ( std::set( seen.begin(), seen.end() ).size(), 1 );
    EXPECT_EQ( seen[0]->value, 7 );
    EXPECT_EQ( Slow::s_made, 1 );
}

TEST( SingletonFactory, CreateMakesTheOneObjectOfATypeOnce )
{
    ReportRecorder reports;
    SingletonFactory* factory = SingletonFactory::Instance();
    EXPECT_THROW( factory->Get<Shape>(), AbortReported );
    Shape* shape = factory->Create<Shape, Square>( 4 );
    EXPECT_EQ( shape->Corners(), 4 );
    EXPECT_EQ( GetSingleton<Shape>(), shape );
    try
    {
        factory->Create<Shape>();
        ADD_FAILURE() << "made a second one";
    }
    catch ( const AbortReported& abort )
    {
        EXPECT_STREQ( abort.what(), "it == m_singletons.end()" );
    }
    EXPECT_EQ( factory->Get<Shape>(), shape ); // and the lock is free again
}
