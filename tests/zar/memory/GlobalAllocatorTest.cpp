#include <algorithm>
#include <array>
#include <atomic>
#include <barrier>
#include <cstring>
#include <map>
#include <random>
#include <thread>
#include <vector>

#include <gtest/gtest.h>
#include <support/ReportRecorder.h>
#include <sys/wait.h>
#include <unistd.h>

#include <vorl/memory/GlobalAllocator.h>

using namespace Vorl;

namespace
{

AllocatorStats GetStats()
{
    AllocatorStats stats;
    GetGlobalAllocator().GetStats( stats );
    return stats;
}

bool IsAligned( const void* block, std::size_t alignment )
{
    return reinterpret_cast<std::uintptr_t>( block ) % alignment == 0;
}

/// For what the heap itself does: with the system's heap in its place there is nothing to test.
class GlobalAllocatorTest : public testing::Test
{
protected:
    void SetUp() override
    {
#ifdef VORL_SYSTEM_HEAP
        GTEST_SKIP();
#endif
    }

    AllocatorCore m_core;
};

} // namespace

TEST_F( GlobalAllocatorTest, CountsBlocksBySize )
{
    struct Case
    {
        std::size_t size;
        std::size_t entry;
        std::size_t heapBytes; // what the C library's heap gives for it
    };

    for ( const Case& c : std::initializer_list<Case>{ { 1, 0, 0 }, { 16, 0, 0 }, { 31, 0, 0 }, { 32, 1, 0 },
              { 40, 1, 0 }, { 240, 7, 0 }, { 241, 7, 257 }, { 8159, 254, 8175 }, { 8160, 255, 8176 },
              { 100000, 255, 100016 } } )
    {
        m_core.Deallocate( m_core.Allocate( c.size ) ); // the class may need its first page
        const AllocatorStats before = GetStats();
        void* block = m_core.Allocate( c.size );
        const AllocatorStats during = GetStats();
        std::memset( block, 0xFF, c.size );
        m_core.Deallocate( block );
        const AllocatorStats after = GetStats();

        EXPECT_TRUE( IsAligned( block, 16 ) );
        EXPECT_EQ( during.totalBytes - before.totalBytes, c.size );
        EXPECT_EQ( during.totalBlocks - before.totalBlocks, 1u );
        EXPECT_EQ( during.heapBytes - before.heapBytes, c.heapBytes ) << c.size;
        EXPECT_EQ( during.histogram[c.entry].count - before.histogram[c.entry].count, 1u ) << c.size;
        EXPECT_EQ( during.histogram[c.entry].lowerBound, c.entry * 32 );
        EXPECT_EQ( after.totalBytes, before.totalBytes );
        EXPECT_EQ( after.totalBlocks, before.totalBlocks );
        EXPECT_EQ( after.heapBytes, before.heapBytes );
        EXPECT_EQ( after.histogram[c.entry].count, before.histogram[c.entry].count );
    }
    EXPECT_GE( GetStats().heapBytes, 20971520u ) << "the first page of the smallest blocks";
}

TEST_F( GlobalAllocatorTest, RefusesWhatItCannotServe )
{
    const AllocatorStats before = GetStats();
    EXPECT_EQ( m_core.Allocate( 0 ), nullptr );
    EXPECT_EQ( ::operator new( 0, std::nothrow ), nullptr );
    for ( std::size_t size : { std::size_t( -1 ), std::size_t( -16 ), std::size_t( -1 ) / 2 } )
    {
        EXPECT_EQ( m_core.Allocate( size ), nullptr );
        EXPECT_EQ( ::operator new( size, std::nothrow ), nullptr );
        EXPECT_THROW( static_cast<void>( ::operator new( size ) ), std::bad_alloc );
    }
    EXPECT_EQ( GetStats().totalBytes, before.totalBytes );
}

TEST_F( GlobalAllocatorTest, ReportsBlocksThatAreNotInUseAndKeepsThem )
{
    ReportRecorder reports;
    for ( std::size_t size : { 230, 5000 } )
    {
        const std::size_t entry = AllocatorStats::GetIndex( size );
        void* block = m_core.Allocate( size );
        m_core.Deallocate( block );
        const AllocatorStats before = GetStats();
        m_core.Deallocate( block );
        const AllocatorStats after = GetStats();
        EXPECT_EQ( after.histogram[entry].count, before.histogram[entry].count );
        EXPECT_EQ( reports.TakeAssertions().size(), 1u );
        void* first = m_core.Allocate( size );
        void* second = m_core.Allocate( size );
        EXPECT_NE( first, second );
        m_core.Deallocate( first );
        m_core.Deallocate( second );
    }

    alignas( 16 ) std::array<std::uint64_t, 8> foreign{};
    m_core.Deallocate( &foreign[4] );
    EXPECT_EQ( reports.TakeAssertions(), Texts{ "The freed block is not the allocator's" } );
}

TEST_F( GlobalAllocatorTest, BlocksFreedInAnyOrderComeBackAsNeighbours )
{
    std::vector<void*> blocks( 50000 );
    const auto allocateAll = [&] { std::ranges::generate( blocks, [&] { return m_core.Allocate( 200 ); } ); };
    const auto freeAll = [&]
    { std::ranges::for_each( blocks, [&]( void* block ) { m_core.Deallocate( block ); } ); };
    allocateAll();
    std::ranges::shuffle( blocks, std::minstd_rand() );
    freeAll();
    const std::uint64_t heapBytes = GetStats().heapBytes;

    allocateAll();
    std::size_t leaps = 0;
    for ( std::size_t i = 1; i < blocks.size(); ++i )
        leaps += std::abs( std::intptr_t( blocks[i] ) - std::intptr_t( blocks[i - 1] ) ) > 65536;
    EXPECT_LT( leaps, blocks.size() / 10 );
    EXPECT_EQ( GetStats().heapBytes, heapBytes );
    freeAll();
}

TEST_F( GlobalAllocatorTest, ThreadsThatWorkBesideEachOtherShareNoSpan )
{
    constexpr std::size_t cThreads = 4;
    std::array<std::vector<void*>, cThreads> blocks;
    std::barrier step( cThreads );
    {
        std::vector<std::jthread> threads;
        for ( std::vector<void*>& own : blocks )
            threads.emplace_back(
                [&]
                {
                    for ( int round = 0; round < 10; ++round )
                    {
                        for ( void* block : std::exchange( own, {} ) )
                            GetGlobalAllocator().Deallocate( block );
                        for ( int i = 0; i < 100; ++i )
                            own.push_back( GetGlobalAllocator().Allocate( 100 ) );
                        step.arrive_and_wait();
                    }
                } );
    }
    std::map<std::uintptr_t, const void*> owners;
    for ( const std::vector<void*>& own : blocks )
        for ( void* block : own )
        {
            const auto span = reinterpret_cast<std::uintptr_t>( block ) / SpanPool::cSpanSize;
            EXPECT_EQ( owners.emplace( span, &own ).first->second, &own );
            GetGlobalAllocator().Deallocate( block );
        }
}

TEST( GlobalOperators, ServeEveryFormOfNew )
{
    struct alignas( 256 ) Wide
    {
        char bytes[256];
    };

    struct Empty
    {
    };

    const std::unique_ptr<Wide> wide( new Wide );
    EXPECT_TRUE( IsAligned( wide.get(), 256 ) );
    const std::unique_ptr<Wide[]> several( new ( std::nothrow ) Wide[3] );
    EXPECT_TRUE( IsAligned( several.get(), 256 ) );
    const std::unique_ptr<Empty[]> none( new Empty[0] );
    EXPECT_NE( none.get(), nullptr );

    // What one way of the process's heap gave, every other takes back.
    AllocatorCore core;
    core.Deallocate( ::operator new( 100 ) );
    ::operator delete( GetDefaultAllocatorCore()->Allocate( 100 ) );
    core.Deallocate( nullptr );
}

namespace
{

/// Fills blocks with a value of their own and finds out whether another owner wrote to them.
class Stamped
{
public:
    Stamped( std::size_t size, std::uint8_t value )
        : m_size( size )
        , m_value( value )
        , m_bytes( static_cast<std::uint8_t*>( ::operator new( size ) ) )
    {
        std::memset( m_bytes, value, size );
    }

    Stamped( Stamped&& other ) noexcept
        : m_size( other.m_size )
        , m_value( other.m_value )
        , m_bytes( std::exchange( other.m_bytes, nullptr ) )
    {
    }

    ~Stamped()
    {
        for ( std::size_t i = 0; m_bytes && i < m_size; ++i )
            if ( m_bytes[i] != m_value )
                ++gOverwritten;
        ::operator delete( m_bytes );
    }

    static inline std::atomic<int> gOverwritten = 0;

private:
    std::size_t m_size;
    std::uint8_t m_value;
    std::uint8_t* m_bytes;
};

/// Allocates and frees again when the thread's other thread_local objects are gone already.
struct AllocatesAtThreadEnd
{
    std::vector<Stamped> blocks;

    ~AllocatesAtThreadEnd()
    {
        for ( int i = 0; i < 500; ++i )
            blocks.emplace_back( 1 + i % 300, i );
    }
};

} // namespace

TEST( GlobalHeap, ThreadsFreeEachOthersBlocks )
{
    const AllocatorStats before = GetStats();
    {
        constexpr int cThreads = 8;
        std::array<std::vector<Stamped>, cThreads> inboxes;
        std::array<std::mutex, cThreads> locks;
        // Threads end while others still hold their blocks, and new ones take their place.
        for ( int generation = 0; generation < 4; ++generation )
        {
            std::vector<std::jthread> threads;
            for ( int t = 0; t < cThreads; ++t )
                threads.emplace_back(
                    [&, t]
                    {
                        static thread_local AllocatesAtThreadEnd atEnd;
                        std::minstd_rand random( t + 1 );
                        for ( int round = 0; round < 50; ++round )
                        {
                            std::vector<Stamped> made;
                            for ( int i = 0; i < 200; ++i )
                                made.emplace_back( 1 + random() % 300, random() );
                            atEnd.blocks.emplace_back( 10, t );
                            const std::size_t to = random() % cThreads;
                            const std::lock_guard lock( locks[to] );
                            made.swap( inboxes[to] );
                        }
                    } );
        }
    }
    const AllocatorStats after = GetStats();
    EXPECT_EQ( Stamped::gOverwritten, 0 );
    EXPECT_EQ( after.totalBytes, before.totalBytes );
    EXPECT_EQ( after.totalBlocks, before.totalBlocks );
}

TEST( GlobalHeap, WorksInAForkedProcess )
{
#ifdef VORL_SYSTEM_HEAP
    GTEST_SKIP() << "The heap of a sanitizer can hang there.";
#endif
    std::atomic<bool> stop = false;
    std::vector<std::jthread> busy;
    for ( int t = 0; t < 4; ++t )
        busy.emplace_back(
            [&]
            {
                while ( !stop )
                    std::vector<Stamped>().emplace_back( 50, 1 );
            } );
    for ( int i = 0; i < 8; ++i )
    {
        const pid_t child = fork();
        if ( child == 0 )
        {
            alarm( 20 );
            std::vector<Stamped> blocks;
            for ( int size = 1; size < 600; ++size )
                blocks.emplace_back( size, size );
            blocks.clear();
            _exit( Stamped::gOverwritten );
        }
        int status = -1;
        waitpid( child, &status, 0 );
        EXPECT_EQ( status, 0 );
    }
    stop = true;
}
