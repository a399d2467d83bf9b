#pragma once

#include <mutex>
#include <stdexcept>
#include <string>
#include <vector>

#include <vorl/log/DeveloperBox.h>
#include <vorl/report/Report.h>

/// What an abort turns into while a ReportRecorder lives.
struct AbortReported : std::runtime_error
{
    using std::runtime_error::runtime_error;
};

/// Collects the reports made while it lives, so that a test can say which ones it expects. Aborts throw
/// AbortReported instead of ending the process, and nobody is asked what to do. Unexpected assertions fail
/// the test:
///
///     ReportRecorder reports;
///     vector[ 3 ];
///     EXPECT_EQ( reports.TakeAssertions(), Texts{ "ERROR: index=3 is out of bounds=3" } );
class ReportRecorder
{
public:
    ReportRecorder();
    /// Fails the test for every assertion that was not taken.
    ~ReportRecorder();

    std::vector<std::string> TakeAssertions();
    std::vector<std::string> TakeLines();

private:
    static void Listen( const Vorl::Report& report, void* context );

    std::mutex m_mutex;
    std::vector<std::string> m_assertions;
    std::vector<std::string> m_lines;
    Vorl::FatalHandler m_previous;
    Vorl::DeveloperBoxPresenter m_presenter;
};

using Texts = std::vector<std::string>;
