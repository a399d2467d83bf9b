#include <vorl/concurrent/MutualAccessDetector.h>

#include <thread>
#include <vector>

#include <gtest/gtest.h>

#include <support/ReportRecorder.h>

namespace Vorl
{
namespace
{

TEST( MutualAccessDetector, ReportsWhatOverlaps )
{
    ReportRecorder reports;
    MutualAccessDetector detector;
    {
        const MutualAccessDetector::SharedScope reader( detector );
        const MutualAccessDetector::SharedScope otherReader( detector );
        detector.CheckShared();
    }
    {
        const MutualAccessDetector::ExclusiveScope writer( detector );
    }
    EXPECT_TRUE( reports.TakeAssertions().empty() );
    {
        const MutualAccessDetector::SharedScope reader( detector );
        const MutualAccessDetector::ExclusiveScope writer( detector );
        detector.CheckShared();
        detector.EnterExclusive();
    }
    EXPECT_EQ( reports.TakeAssertions(), ( Texts{ "m_sharedCounter == 0", "!m_exclusiveFlag",
                                             "m_sharedCounter == 0", "success", "m_sharedCounter == 0" } ) );
    detector.LeaveExclusive();
    detector.LeaveShared();
    EXPECT_EQ( reports.TakeAssertions(), ( Texts{ "success", "m_sharedCounter >= 0" } ) );
}

TEST( MutualAccessDetector, LetsReadersWorkTogether )
{
    ReportRecorder reports;
    MutualAccessDetector detector;
    std::vector<std::jthread> threads;
    for ( int i = 0; i < 4; ++i )
        threads.emplace_back(
            [&]
            {
                for ( int round = 0; round < 10'000; ++round )
                    const MutualAccessDetector::SharedScope reader( detector );
            } );
    threads.clear();
    const MutualAccessDetector::ExclusiveScope writer( detector );
}

} // namespace
} // namespace Vorl
