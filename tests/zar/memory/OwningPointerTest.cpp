#include <gtest/gtest.h>

#include <vorl/memory/ProfilingMallocAllocator.h>
#include <vorl/memory/SharedPtr.h>

using namespace Vorl;

namespace
{

struct First
{
    virtual ~First() = default;
    int value = 1;
};

struct Second
{
    virtual ~Second() = default;
    int value = 2;
};

struct Both
    : First
    , Second
{
    explicit Both( int* destroyed = nullptr )
        : destroyed( destroyed )
    {
    }

    ~Both() override
    {
        if ( destroyed )
            ++*destroyed;
    }

    int* destroyed;
};

struct Throws
{
    Throws() { throw 1; }
};

class OwningPointerTest : public testing::Test
{
protected:
    std::uint32_t CountBlocks() const
    {
        AllocatorStats stats;
        m_allocator.GetStats( stats );
        return stats.totalBlocks;
    }

    ProfilingMallocAllocator m_allocator;
    int m_destroyed = 0;
};

} // namespace

TEST_F( OwningPointerTest, UniquePtrReturnsTheCompleteObjectToItsAllocator )
{
    UniquePtr<Second> pointer( AllocateAndConstruct<Both>( &m_allocator, &m_destroyed ), &m_allocator );
    EXPECT_EQ( pointer->value, 2 );
    EXPECT_EQ( CountBlocks(), 1u );
    UniquePtr<Second> other = MakeUnique<Both>( &m_destroyed );
    other = std::move( pointer );
    EXPECT_EQ( m_destroyed, 1 );
    EXPECT_EQ( CountBlocks(), 1u );
    other.reset();
    EXPECT_EQ( m_destroyed, 2 );
    EXPECT_EQ( CountBlocks(), 0u );

    EXPECT_THROW( AllocateAndConstruct<Throws>( &m_allocator ), int );
    EXPECT_EQ( CountBlocks(), 0u );
}

TEST_F( OwningPointerTest, SharedPtrReturnsTheObjectWithItsLastOwner )
{
    SharedPtr<Both> pointer( AllocateAndConstruct<Both>( &m_allocator, &m_destroyed ), &m_allocator );
    SharedPtr<Second> second = pointer;
    pointer.Reset( AllocateAndConstruct<Both>( &m_allocator, &m_destroyed ), &m_allocator );
    EXPECT_EQ( m_destroyed, 0 );
    EXPECT_EQ( CountBlocks(), 2u );
    second.Reset();
    EXPECT_EQ( m_destroyed, 1 );
    pointer = MakeShared<Both>( &m_destroyed );
    EXPECT_EQ( m_destroyed, 2 );
    EXPECT_EQ( CountBlocks(), 0u );
    EXPECT_EQ( SharedPtr<Both>( nullptr, &m_allocator ).use_count(), 1 ) << "an empty one may have an owner";
}
