#include <vorl/perf/Profiler.h>

#include <atomic>
#include <thread>

#include <gtest/gtest.h>

using namespace Vorl;

namespace
{
struct Recorder final : ProfilerPlugin
{
    Recorder() { Profiler::Instance()->AddPlugin( this ); }

    ~Recorder() override { Profiler::Instance()->RemovePlugin( this ); }

    void BeginZone( const ProfilerZone& zone ) override { text += zone.name; }

    void EndZone( const ProfilerZone& ) override { text += "<"; }

    void BeginFrame( const char* name ) override { text += name; }

    void EndFrame( const char* ) override { text += "|"; }

    void ReportValue( const char* name, float value, int ) override
    {
        text += name + std::to_string( int( value ) );
    }

    std::string text;
};
} // namespace

TEST( Profiler, TellsEveryPluginWhatHappens )
{
    const ProfilerScope before( "unheard" );
    const Recorder first;
    const Recorder second;
    {
        const ProfilerFrameScope frame( "frame " );
        const ProfilerScope outer( "a" );
        const ProfilerScope inner( "b", 2 );
        ReportProfilerValue( "count", 3 );
    }
    EXPECT_EQ( first.text, "frame abcount3<<|" );
    EXPECT_EQ( second.text, first.text );
}

TEST( Profiler, RemovedPluginsAreLeftAlone )
{
    struct Plugin final : ProfilerPlugin
    {
        void BeginZone( const ProfilerZone& ) override { EXPECT_TRUE( isAlive ); }

        void EndZone( const ProfilerZone& ) override { EXPECT_TRUE( isAlive ); }

        std::atomic<bool> isAlive = true;
    };

    std::atomic<bool> ending = false;
    std::thread worker(
        [&]
        {
            while ( !ending )
                const ProfilerScope zone( "work" );
        } );
    for ( int round = 0; round < 300; ++round )
    {
        const auto plugin = std::make_unique<Plugin>();
        Profiler::Instance()->AddPlugin( plugin.get() );
        std::this_thread::yield();
        Profiler::Instance()->RemovePlugin( plugin.get() );
        plugin->isAlive = false;
    }
    ending = true;
    worker.join();
}
