#pragma once

#include <atomic>
#include <mutex>

#include <vorl/base/UtfString.h>
#include <vorl/io/NativeFilePosix.h>
#include <vorl/memory/UniquePtr.h>
#include <vorl/perf/Profiler.h>

namespace Vorl
{

class Message;

/// Writes what the profiler sees to a file that trace viewers open: the JSON trace events of browsers
/// (chrome://tracing, Perfetto). It records from its construction until its destruction; the file of a
/// program that crashed meanwhile opens as well, and holds the frames that were finished.
class TraceFile final : public ProfilerPlugin
{
public:
    explicit TraceFile( UtfStringView path );
    ~TraceFile() override;

    /// False when the file could not be made, which the log tells; nothing is recorded then.
    bool IsOpen() const { return m_file.IsOpen(); }

    void BeginZone( const ProfilerZone& zone ) override;
    void EndZone( const ProfilerZone& zone ) override;
    void BeginFrame( const char* name ) override;
    void EndFrame( const char* name ) override;
    void ReportValue( const char* name, float value, int flags ) override;

private:
    struct Thread;

    Thread& GetThread();
    Thread& FindOrAddThread();
    void Add( Thread& thread, const char* phase, const char* name, const Message& rest );
    void Close( const char* name, const Message& rest );
    void Flush( Thread& thread );
    void Append( UtfStringView events );

    const unsigned m_id; ///< tells this recording from earlier ones
    const std::int64_t m_start;
    std::mutex m_mutex; ///< guards what follows
    NativeFilePosix m_file;
    Vector<UniquePtr<Thread>> m_threads;
};

} // namespace Vorl
