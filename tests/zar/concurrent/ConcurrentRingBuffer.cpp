#include <vorl/concurrent/ConcurrentRingBuffer.h>

#include <future>
#include <thread>

#include <gtest/gtest.h>

using namespace Vorl;
using namespace std::chrono_literals;

TEST( ConcurrentRingBuffer, WaitsForRoomAndForElements )
{
    int values[3];
    ConcurrentRingBuffer<int*> buffer( 2 );
    buffer.Push( values );
    buffer.Push( values + 1 );
    EXPECT_EQ( buffer.GetSize(), 2u );

    const auto push = std::async( std::launch::async, [&] { buffer.Push( values + 2 ); } );
    EXPECT_EQ( push.wait_for( 20ms ), std::future_status::timeout );
    for ( int& value : values )
        EXPECT_EQ( buffer.Pop(), &value );
    EXPECT_EQ( buffer.GetSize(), 0u );

    auto pop = std::async( std::launch::async, [&] { return buffer.Pop(); } );
    EXPECT_EQ( pop.wait_for( 20ms ), std::future_status::timeout );
    buffer.Push( values );
    EXPECT_EQ( pop.get(), values );
}

TEST( ConcurrentRingBuffer, LendsEachElementToOneThreadAtATime )
{
    int uses[2] = {};
    ConcurrentRingBuffer<int*> buffer( 2 );
    buffer.Push( uses );
    buffer.Push( uses + 1 );
    std::vector<std::jthread> threads;
    for ( int i = 0; i < 5; ++i )
        threads.emplace_back(
            [&]
            {
                for ( int round = 0; round < 500; ++round )
                {
                    int* borrowed = buffer.Pop();
                    ++*borrowed;
                    buffer.Push( borrowed );
                }
            } );
    threads.clear();
    EXPECT_EQ( uses[0] + uses[1], 2500 );
    EXPECT_EQ( buffer.GetSize(), 2u );
}
