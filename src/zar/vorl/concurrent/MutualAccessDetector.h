#pragma once

#include <atomic>
#include <cstddef>
#include <cstdint>

#include <vorl/report/Report.h>

namespace Vorl
{

/// Notices when somebody changes the shape of a structure while others use it. It blocks nobody: those who
/// share the structure and those who have it to themselves say so, and what overlaps is reported. It costs next to
/// nothing, and so misses two who come in within some nanoseconds and are gone as soon.
///
///     MutualAccessDetector::ExclusiveScope scope( m_accessDetector );
class MutualAccessDetector
{
public:
    class SharedScope;
    class ExclusiveScope;

    void EnterExclusive()
    {
        VORL_ASSERT( m_sharedCounter == 0 );
        const bool success = !m_exclusiveFlag;
        m_exclusiveFlag.store( true, std::memory_order_relaxed );
        VORL_ASSERT( success );
    }

    void LeaveExclusive()
    {
        VORL_ASSERT( m_sharedCounter == 0 );
        const bool success = m_exclusiveFlag; // not if another came in at the same time and has left again
        m_exclusiveFlag.store( false, std::memory_order_release );
        VORL_ASSERT( success );
    }

    void EnterShared()
    {
        ++m_sharedCounter;
        VORL_ASSERT( !m_exclusiveFlag );
        VORL_ASSERT( m_sharedCounter >= 1 );
    }

    void LeaveShared()
    {
        --m_sharedCounter;
        VORL_ASSERT( !m_exclusiveFlag );
        VORL_ASSERT( m_sharedCounter >= 0 );
    }

    /// Whether somebody uses the structure together with others.
    bool IsShared() const { return m_sharedCounter.load( std::memory_order_relaxed ) != 0; }

    /// A shared use that is over at once, such as a look-up: it only looks whether it may.
    void CheckShared() const { VORL_ASSERT( !m_exclusiveFlag ); }

private:
    // A cache line of its own: every use writes here, and what lies beside it is read all the time.
    std::byte m_before[64];
    std::atomic<bool> m_exclusiveFlag = false;
    std::atomic<std::int32_t> m_sharedCounter = 0;
    std::byte m_after[56];
};

class MutualAccessDetector::SharedScope
{
public:
    explicit SharedScope( MutualAccessDetector& detector )
        : m_detector( detector )
    {
        m_detector.EnterShared();
    }

    ~SharedScope() { m_detector.LeaveShared(); }

    SharedScope( const SharedScope& ) = delete;
    SharedScope& operator=( const SharedScope& ) = delete;

private:
    MutualAccessDetector& m_detector;
};

class MutualAccessDetector::ExclusiveScope
{
public:
    explicit ExclusiveScope( MutualAccessDetector& detector )
        : m_detector( detector )
    {
        m_detector.EnterExclusive();
    }

    ~ExclusiveScope() { m_detector.LeaveExclusive(); }

    ExclusiveScope( const ExclusiveScope& ) = delete;
    ExclusiveScope& operator=( const ExclusiveScope& ) = delete;

private:
    MutualAccessDetector& m_detector;
};

} // namespace Vorl
