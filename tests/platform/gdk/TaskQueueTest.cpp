#include <gtest/gtest.h>

#include <platform/gdk/Host.h>

using namespace Gdk;

TEST( TaskQueue, CompletesCallsInOrderAndCancelsTheRestWhenItCloses )
{
    Host& host = GetHost() = {};
    XTaskQueueHandle queue = nullptr;
    ASSERT_EQ(
        XTaskQueueCreate( XTaskQueueDispatchMode::ThreadPool, XTaskQueueDispatchMode::Manual, &queue ), 0 );

    std::vector<HRESULT> results;
    const auto record = []( XAsyncBlock* block )
    { static_cast<std::vector<HRESULT>*>( block->context )->push_back( block->result ); };
    XAsyncBlock first{ queue, &results, record }, second = first;
    ASSERT_EQ( XUserAddAsync( XUserAddOptions::None, &first ), 0 );
    ASSERT_EQ( XUserAddAsync( XUserAddOptions::None, &second ), 0 );

    RegistrationToken token = 0;
    XUserRegisterForChangeEvent(
        queue, nullptr, []( void*, XUserLocalId, XUserChangeEvent ) { ADD_FAILURE(); }, &token );
    host.ChangeUser( 1, XUserChangeEvent::SignedOut );

    EXPECT_TRUE( results.empty() );
    EXPECT_TRUE( XTaskQueueDispatch( queue, XTaskQueuePort::Completion, 0 ) );
    XTaskQueueCloseHandle( queue );
    EXPECT_EQ( results, ( std::vector<HRESULT>{ 0, E_ABORT } ) );
    EXPECT_EQ( host.openHandles, 0 );
}
