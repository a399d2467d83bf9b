#include "Scheduler.h"

#include <gtest/gtest.h>

#include <support/ReportRecorder.h>
#include <vorl/concurrent/Collect.h>

using namespace Vorl;

TEST( Collect, IsReadyOnceTheLastOneIs )
{
    boost::promise<void> promises[2];
    collect::Futures futures;
    for ( boost::promise<void>& promise : promises )
        futures.push_back( promise.get_future() );
    boost::future<void> all = collect::Collect( std::move( futures ) );
    promises[1].set_value();
    EXPECT_FALSE( all.is_ready() );
    promises[0].set_value();
    EXPECT_TRUE( all.is_ready() );
}

TEST( Collect, HandsOnNothingThatIsNotReady )
{
    boost::promise<void> promise;
    collect::Futures futures;
    futures.push_back( promise.get_future() );
    boost::future<bool> wasReady = collect::CollectAll( std::move( futures ) )
                                       .then( boost::launch::sync, []( boost::future<collect::Futures> all )
                                           { return all.get()[0].is_ready(); } );
    promise.set_value();
    EXPECT_TRUE( wasReady.get() );
}

TEST( Collect, OfNothingIsReadyAtOnce )
{
    EXPECT_TRUE( collect::Collect( {} ).is_ready() );
    EXPECT_TRUE( collect::CollectAll( {} ).get().empty() );
}

TEST( Collect, HandsOnWhatTheJoinedOnesThrew )
{
    const Scheduler scheduler;
    collect::Futures futures;
    futures.push_back( RunTaskAsync( 3, [] { throw std::runtime_error( "no light" ); } ) );
    futures.push_back( RunTaskAsync( 3, [] {} ) );
    futures = collect::CollectAll( std::move( futures ) ).get();
    EXPECT_THROW( futures[0].get(), std::runtime_error );
    EXPECT_NO_THROW( futures[1].get() );
}

TEST( Collect, ReportsWhatItDrops )
{
    ReportRecorder reports;
    collect::Futures futures( 1 ); // refers to nothing
    futures.push_back( boost::make_exceptional_future<void>( std::runtime_error( "no light" ) ) );
    collect::Collect( std::move( futures ) ).get();
    EXPECT_EQ( reports.TakeAssertions(), ( Texts{ "f.valid()", "ERROR: task failed: no light" } ) );
}
