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
        // The futures may hold on to the context; what it keeps of them or of the result would never go.
        std::exchange( finish, nullptr )( std::exchange( futures, {} ) );
    }
};

/// One count of a context, given back at the end of the block.
struct Share
{
    SharedPtr<Context> context;

    ~Share() { context->Decrement(); }
};

/// Calls `finish` with the futures once every one is ready and `look` has seen it.
void Join( Futures&& futures, void ( *look )( boost::future<void>& future ),
    std::function<void( Futures&& )> finish )
{
    const Share own{ MakeShared<Context>() };
    own.context->pending = int( futures.size() ) + 1;
    own.context->finish = std::move( finish );
    own.context->futures = std::move( futures );
    for ( boost::future<void>& place : own.context->futures )
    {
        boost::future<void> f = std::move( place );
        VORL_ASSERT( f.valid() );
        if ( !f.valid() )
            f = boost::make_ready_future();
        // The future itself goes back to its place: that of the continuation is ready only after the count.
        f.then( boost::launch::sync,
            [context = own.context, look, &place]( boost::future<void> ready )
            {
                const Share share{ context };
                place = std::move( ready );
                look( place );
            } );
    }
}
} // namespace

boost::future<Futures> CollectAll( Futures&& futures )
{
    const auto promise = MakeShared<boost::promise<Futures>>();
    Join(
        std::move( futures ), []( boost::future<void>& ) {},
        [promise]( Futures&& ready ) { promise->set_value( std::move( ready ) ); } );
    return promise->get_future();
}

boost::future<void> Collect( Futures&& futures )
{
    const auto promise = MakeShared<boost::promise<void>>();
    Join(
        std::move( futures ), []( boost::future<void>& future ) { WaitAndReport( std::move( future ) ); },
        [promise]( Futures&& ) { promise->set_value(); } );
    return promise->get_future();
}

} // namespace Vorl::collect
