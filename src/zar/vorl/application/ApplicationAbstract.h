#pragma once

#include <atomic>
#include <mutex>

#include <vorl/application/ApplicationDesc.h>
#include <vorl/application/ApplicationModule.h>
#include <vorl/base/Vector.h>
#include <vorl/platform/Stopwatch.h>

namespace Vorl
{

class TraceFile;

/// The one application of a process: it starts, does its work or draws its frames, and ends in order.
///
///     int main( int count, char** arguments )
///     {
///         return RunApplication( MakeUnique<Converter>(), { arguments + 1, arguments + count } );
///     }
///
/// A program does its work in PreRun and asks to exit at its end, or goes on in OnFrame.
///
/// When the environment variable VORL_TRACE names a file, the profiler's zones of the whole run go there.
class ApplicationAbstract
{
public:
    explicit ApplicationAbstract( ApplicationDesc desc );
    virtual ~ApplicationAbstract();

    ApplicationAbstract( const ApplicationAbstract& ) = delete;
    ApplicationAbstract& operator=( const ApplicationAbstract& ) = delete;

    /// The application, or null before it is constructed and after it is gone.
    static ApplicationAbstract* Instance();

    /// Takes the arguments that follow the program's name. False when the application cannot run.
    virtual bool Initialize( Vector<UtfString> arguments );

    /// Starts the user services. Programs that draw have them from Work on; another one that wants them calls it
    /// before its first frame.
    virtual void InitPlatformServices() { StartModule( ApplicationPlace::UserServices ); }

    /// PreRun, and then frames until somebody asks to exit. Answers the exit code.
    int Run();

    /// Ends what was started, the last first.
    virtual void Shutdown();

    /// Ends the application after the frame under way; from any thread, at any time. An exit code that tells
    /// of a failure stays, whoever asks later.
    void RequestExit( int exitCode = 0 );

    bool IsExitRequested() const { return m_exitRequested; }

    /// Halts the updates of the modules and the logic time, while the frames go on.
    void SetPaused( bool paused ) { m_paused = paused; }

    /// Halts the logic clock alone: the modules go on, so that a menu works while the game stands still.
    void SetLogicHalted( bool halted ) { m_logicHalted = halted; }

    /// Lets every frame count as so many seconds, for the logic clock, the modules and OnFrame alike, however long
    /// it really takes. With 0 frames are measured again.
    void SetFixedStep( float seconds ) { m_fixedStep = seconds; }

    /// How far the logic clock has moved in this frame, in seconds: what a game advances its worlds by.
    float GetLogicStep() const { return m_logicStep; }

    ApplicationDesc& GetDesc() { return m_desc; }

    const Vector<UtfString>& GetArguments() const { return m_arguments; }

    /// Gives a place to a module, and ends the one that had it. Null only does the latter. Only the main
    /// thread calls it.
    void SetModule( ApplicationPlace place, UniquePtr<ApplicationModule> module );

    /// The platform halts the application, and lets it go on.
    virtual void OnSuspend();
    virtual void OnResume();

protected:
    /// The program's work before the first frame.
    virtual void PreRun() {}

    /// The program's part of a frame.
    virtual void OnFrame( float ) {}

    /// Handles one message of the system; false when none was waiting.
    virtual bool HandleMessage() { return false; }

    /// One frame, as Run makes them: the clock, the modules, OnFrame.
    void RunFrame();

    /// Updates the modules in the order of their places.
    void UpdatePlatform( float seconds, bool updateAudio = true );

    /// Starts what a module of the engine has filed for the place, if any did and the place is free.
    void StartModule( ApplicationPlace place );

    /// StartModule for all places whose time has come, from one moment up to another.
    void StartModules( ApplicationStart first, ApplicationStart last );

    /// Ends either the modules that outlive Shutdown or the others, the last first.
    void EndModules( bool thatOutliveShutdown );

    std::recursive_mutex m_mutex; ///< held while the modules change or are updated
    UniquePtr<ApplicationModule> m_modules[int( ApplicationPlace::Count )];

private:
    UniquePtr<TraceFile> m_trace;
    ApplicationDesc m_desc;
    Vector<UtfString> m_arguments;
    Stopwatch m_frameTimer;
    std::atomic<bool> m_exitRequested = false;
    std::atomic<int> m_exitCode = 0;
    std::atomic<bool> m_paused = false;
    std::atomic<bool> m_logicHalted = false;
    std::atomic<float> m_fixedStep = 0;
    std::atomic<float> m_logicStep = 0;
    bool m_hasHadFrame = false;
};

/// Initialize, Run and Shutdown; answers the exit code.
int RunApplication( UniquePtr<ApplicationAbstract> application, Vector<UtfString> arguments );

} // namespace Vorl
