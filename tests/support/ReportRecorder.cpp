#include <support/ReportRecorder.h>

#include <utility>

#include <gtest/gtest.h>

ReportRecorder::ReportRecorder()
    : m_previous( Vorl::SetFatalHandler( []( const char* message ) { throw AbortReported( message ); } ) )
    , m_presenter( Vorl::SetDeveloperBoxPresenter( nullptr ) )
{
    Vorl::AddReportListener( &Listen, this );
}

ReportRecorder::~ReportRecorder()
{
    Vorl::RemoveReportListener( &Listen, this );
    Vorl::SetDeveloperBoxPresenter( m_presenter );
    Vorl::SetFatalHandler( m_previous );
    for ( const std::string& text : m_assertions )
        ADD_FAILURE() << "unexpected assertion: " << text;
}

std::vector<std::string> ReportRecorder::TakeAssertions()
{
    const std::lock_guard lock( m_mutex );
    return std::exchange( m_assertions, {} );
}

std::vector<std::string> ReportRecorder::TakeLines()
{
    const std::lock_guard lock( m_mutex );
    return std::exchange( m_lines, {} );
}

void ReportRecorder::Listen( const Vorl::Report& report, void* context )
{
    auto* self = static_cast<ReportRecorder*>( context );
    const std::lock_guard lock( self->m_mutex );
    if ( report.kind == Vorl::Report::Kind::Assertion )
        self->m_assertions.emplace_back( report.text );
    else if ( report.kind == Vorl::Report::Kind::Line )
        self->m_lines.emplace_back( report.text );
}
