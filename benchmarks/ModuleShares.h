#pragma once

#include <algorithm>
#include <cstdio>
#include <ctime>
#include <filesystem>
#include <map>
#include <string>

#include <strings.h>

#include <vorl/perf/Profiler.h>

/// Listens to the profiler while it lives, and adds up the processor time of each zone on all threads, without that of
/// the zones within it. So other programs on the machine hardly change what it tells.
///
///     ModuleShares shares;
///     RunFrames( 100 );
///     shares.Print( 100 );
class ModuleShares final : Vorl::ProfilerPlugin
{
public:
    ModuleShares() { Vorl::Profiler::Instance()->AddPlugin( this ); }

    ~ModuleShares() override { Vorl::Profiler::Instance()->RemovePlugin( this ); }

    /// The modules with the dearest first, each with its dearest zones.
    void Print( int frames )
    {
        const double total = Read( CLOCK_PROCESS_CPUTIME_ID ) - m_start;
        const std::lock_guard lock( m_mutex );
        Times modules{ { "(in no zone)", total } };
        std::map<std::string, Times> zones;
        for ( const auto& [zone, time] : m_times )
        {
            const std::string module = FindModule( zone.first, zone.second );
            modules[module] += time;
            modules["(in no zone)"] -= time;
            zones[module][zone.first] += time;
        }
        for ( const auto& [time, module] : Rank( modules, total / 1000 ) )
        {
            std::fprintf(
                stderr, "    %-16s %7.3f ms %5.1f %%  ", module.c_str(), time / frames, 100 * time / total );
            for ( const auto& [part, zone] : Rank( zones[module], std::max( time / 10, total / 1000 ) ) )
                std::fprintf( stderr, " %s %.2f", zone.c_str(), part / frames );
            std::fputc( '\n', stderr );
        }
    }

private:
    using Times = std::map<std::string, double>;

    /// In milliseconds.
    static double Read( clockid_t clock )
    {
        timespec time;
        clock_gettime( clock, &time );
        return double( time.tv_sec ) * 1e3 + double( time.tv_nsec ) / 1e6;
    }

    static std::multimap<double, std::string, std::greater<>> Rank( const Times& times, double least )
    {
        std::multimap<double, std::string, std::greater<>> ranks;
        for ( const auto& [name, time] : times )
            if ( time >= least )
                ranks.emplace( time, name );
        return ranks;
    }

    /// The folder where the zone is opened; for that of a system, where its header is.
    static std::string FindModule( const std::string& zone, std::filesystem::path file )
    {
        if ( file.stem() == "SystemScheduler" )
            for ( const char* folder : { SOURCES "src/engine", SOURCES "samples" } )
                for ( const auto& entry : std::filesystem::recursive_directory_iterator( folder ) )
                    if ( const std::string name = zone.substr( zone.rfind( ':' ) + 1 ),
                         stem = entry.path().stem();
                         stem == name || strcasecmp( stem.c_str(), ( name + "System" ).c_str() ) == 0 )
                        file = entry.path();
        for ( const char* root : { "vorl", "samples" } )
            if ( const auto found = std::find( file.begin(), file.end(), root ); found != file.end() )
                return *std::next( found );
        return file.parent_path().filename();
    }

    void BeginZone( const Vorl::ProfilerZone& zone ) override { Book( zone.outer ); }

    void EndZone( const Vorl::ProfilerZone& zone ) override { Book( &zone ); }

    /// What the thread has used since it last came here.
    void Book( const Vorl::ProfilerZone* zone )
    {
        thread_local double t_last = 0, t_start = 0;
        const double now = Read( CLOCK_THREAD_CPUTIME_ID ), used = now - std::exchange( t_last, now );
        if ( std::exchange( t_start, m_start ) != m_start || !zone )
            return;
        const std::lock_guard lock( m_mutex );
        m_times[{ zone->name, zone->location.file_name() }] += used;
    }

    const double m_start = Read( CLOCK_PROCESS_CPUTIME_ID );
    std::mutex m_mutex;
    std::map<std::pair<std::string, const char*>, double> m_times; ///< by the zones' names and files
};
