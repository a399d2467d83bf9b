#include <vorl/perf/TraceFile.h>

#include <filesystem>
#include <thread>

#include <boost/property_tree/json_parser.hpp>
#include <gtest/gtest.h>
#include <support/TemporaryFolder.h>

using namespace Vorl;

/// Every event of the file as one line: kind, thread, name.
static std::multiset<std::string> ReadEvents( const std::string& path )
{
    boost::property_tree::ptree trace;
    read_json( path, trace );
    std::multiset<std::string> events;
    for ( const auto& [key, event] : trace )
        events.insert( event.get<std::string>( "ph" ) + event.get( "tid", "" ) + ' ' +
                       event.get<std::string>( "name" ) );
    return events;
}

TEST( TraceFile, HoldsTheZonesOfAllThreads )
{
    const std::string path = std::filesystem::temp_directory_path() / "TraceFileTest.json";
    for ( int recording = 0; recording < 2; ++recording )
    {
        const ProfilerScope before( "began before the recording" );
        {
            const TraceFile trace( path );
            const ProfilerFrameScope frame( "main \"loop\"" );
            ReportProfilerValue( "count", 1.5f );
            std::thread( [] { const ProfilerScope zone( "work" ); } ).join();
        }
        const ProfilerScope after( "after it" );
        EXPECT_EQ( ReadEvents( path ), ( std::multiset<std::string>{ "M process_name", "M1 thread_name",
                                           "M2 thread_name", "X1 main \"loop\"", "C1 count", "X2 work" } ) );
    }
    std::filesystem::remove( path );
}

TEST( TraceFile, RecordingsSideBySideCanBeOpenedAtAnyTime )
{
    const TemporaryFolder folder;
    const std::string paths[] = { folder / "first.json", folder / "second.json" };
    const TraceFile first( paths[0] ), second( paths[1] );
    EXPECT_EQ( ReadEvents( paths[0] ), std::multiset<std::string>{ "M process_name" } );
    for ( int frames = 0; frames < 2; ++frames )
    {
        const ProfilerFrameScope frame( "frame" );
        const ProfilerScope zone( "work" );
    }
    for ( const std::string& path : paths )
        EXPECT_EQ( ReadEvents( path ), ( std::multiset<std::string>{ "M process_name", "M1 thread_name",
                                           "X1 frame", "X1 frame", "X1 work", "X1 work" } ) );
}
