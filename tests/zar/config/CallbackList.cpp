#include <vorl/config/CallbackList.h>

#include <gtest/gtest.h>

using namespace Vorl;

TEST( CallbackList, CallsAllAndAnswersTheLastResult )
{
    CallbackList<int( int& )> list;
    int calls = 0;
    EXPECT_EQ( list.Call( calls ), std::nullopt );
    list.Add( []( int& count ) { return 10 + ++count; } );
    const std::uint32_t second = list.Add( []( int& count ) { return 20 + ++count; } );
    EXPECT_EQ( list.Call( calls ), 22 );
    list.Remove( second );
    EXPECT_EQ( list.Call( calls ), 13 );
}
