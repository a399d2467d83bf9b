#include <vorl/concurrent/Collect.h>

#include <atomic>
#include <functional>

#include <vorl/perf/ProfilerScope.h>
#include <vorl/report/Report.h>

namespace Vorl::collect
{

namespace
{
/// Counts the joined futures down. The joining call counts as one more until it has attached itself to all
/// of them, so that the end never comes before that.
struct Context
{
    std::atomic<int> pending;
    Futures futures;
    std::function<void( Futures&& )> finish;

    void Decrement()
    {
        if ( --pending != 0 )
            return;
        const ProfilerScope zone( "Collect::Finalize" );
        // The futures hold on to the context; what it keeps of them or of the result would never go.
        std::exchange( finish, nullptr )( std::exchange( futures, {} ) );
    }
};

/// One count of a context, given back at the end of the block.
struct Share
{
    SharedPtr<Context> context;

    ~Share() { context->Decrement(); }
};

/// Calls `finish` once every future is ready and `take` has had it.
void Join( Futures&& futures, void ( *take )( boost::future<void>&& future ),
    std::function<void( Futures&& )> finish )
{
    const Share own{ MakeShared<Context>() };
    own.context->pending = int( futures.size() ) + 1;
    own.context->finish = std::move( finish );
    for ( boost::future<void>& f : futures )
    {
        VORL_ASSERT( f.valid() );
        if ( !f.valid() )
            f = boost::make_ready_future();
        f = f.then( boost::launch::sync,
            [context = own.context, take]( boost::future<void> ready )
            {
                const Share share{ context };
                take( std::move( ready ) );
            } );
    }
    own.context->futures = std::move( futures );
}
} // namespace

boost::future<Futures> CollectAll( Futures&& futures )
{
    const auto promise = MakeShared<boost::promise<Futures>>();
    Join(
        std::move( futures ), []( boost::future<void>&& future ) { future.get(); },
        [promise]( Futures&& ready ) { promise->set_value( std::move( ready ) ); } );
    return promise->get_future();
}

boost::future<void> Collect( Futures&& futures )
{
    const auto promise = MakeShared<boost::promise<void>>();
    Join( std::move( futures ), &WaitAndReport, [promise]( Futures&& ) { promise->set_value(); } );
    return promise->get_future();
}

} // namespace Vorl::collect
