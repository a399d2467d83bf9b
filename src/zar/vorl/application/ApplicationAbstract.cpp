#include <vorl/application/ApplicationAbstract.h>

#include <cmath>
#include <csignal>
#include <cstdlib>
#include <ranges>

#include <vorl/base/LogicTimer.h>
#include <vorl/concurrent/TaskScheduler.h>
#include <vorl/io/Path.h>
#include <vorl/log/LogFile.h>
#include <vorl/perf/ProfilerScope.h>
#include <vorl/perf/TraceFile.h>
#include <vorl/platform/UserFolder.h>
#include <vorl/reflection/TypeRegistrar.h>
#include <vorl/reflection/TypeRegistry.h>
#include <vorl/report/Report.h>

namespace Vorl
{

namespace
{
constinit std::atomic<ApplicationAbstract*> g_application = nullptr;
constinit ApplicationModuleFactory g_factories[int( ApplicationPlace::Count )]{};

/// The profiler's names of the modules' updates.
constexpr const char* cZones[] = { "FileSystem", "Resources", "Audio", "UserServices", "InputContext",
    "Actions", "Interface", "Video", "LampContext", "Console" };
static_assert( std::size( cZones ) == std::size_t( ApplicationPlace::Count ) );
} // namespace

bool FileApplicationModule( ApplicationPlace place, ApplicationModuleFactory factory )
{
    VORL_ASSERT( !g_factories[int( place )] );
    g_factories[int( place )] = factory;
    return true;
}

UtfString ApplicationDesc::GetTitle() const
{
    return m_revision.empty() ? m_name : m_name + " rev: " + m_revision;
}

ApplicationAbstract::ApplicationAbstract( ApplicationDesc desc )
    : m_desc( std::move( desc ) )
{
    VORL_ASSERT( !g_application );
    g_application = this;
    if ( const char* path = std::getenv( "VORL_TRACE" ) )
        m_trace = MakeUnique<TraceFile>( ToNativePath( path ) );
    // Types are registered by one thread; the file system starts the first other one.
    GetTypeRegistrar().RunAll( GetTypeRegistry() );
    StartModules( ApplicationStart::Construction, ApplicationStart::Construction );
}

ApplicationAbstract::~ApplicationAbstract()
{
    EndModules( true );
    g_application = nullptr;
}

ApplicationAbstract* ApplicationAbstract::Instance()
{
    return g_application;
}

/// Whoever reads the output may end before the program does. A handler that somebody has set stays.
static void OutliveReaders()
{
    struct sigaction present
    {
    };

    if ( sigaction( SIGPIPE, nullptr, &present ) == 0 && present.sa_handler == SIG_DFL )
        std::signal( SIGPIPE, SIG_IGN );
}

bool ApplicationAbstract::Initialize( Vector<UtfString> arguments )
{
    OutliveReaders();
    m_arguments = std::move( arguments );
    SetUserFolderName( m_desc.m_name );
    MoveLogToUserFolder();
    InitTaskScheduler();
    return true;
}

int ApplicationAbstract::Run()
{
    PreRun();
    m_frameTimer.Start();
    while ( !m_exitRequested )
        if ( !HandleMessage() )
            RunFrame();
    return m_exitCode;
}

void ApplicationAbstract::RunFrame()
{
    const ProfilerFrameScope frame( "Frame" );
    const float measured = m_frameTimer.Lap();
    const float fixed = m_fixedStep;
    const float seconds = fixed > 0 ? fixed : measured;
    const bool isPaused = m_paused;
    m_logicStep = isPaused || m_logicHalted ? 0 : seconds;
    LogicTimer::Advance( std::llround( m_logicStep * 1e6 ) );
    if ( !isPaused )
        UpdatePlatform( seconds );
    OnFrame( seconds );
}

void ApplicationAbstract::Shutdown()
{
    ShutdownTaskScheduler(); // tasks may use the modules
    EndModules( false );
}

void ApplicationAbstract::RequestExit( int exitCode )
{
    if ( exitCode != 0 )
        m_exitCode = exitCode;
    m_exitRequested = true;
}

void ApplicationAbstract::SetModule( ApplicationPlace place, UniquePtr<ApplicationModule> module )
{
    const std::lock_guard lock( m_mutex );
    m_modules[int( place )] = std::move( module );
}

void ApplicationAbstract::StartModule( ApplicationPlace place )
{
    if ( const ApplicationModuleFactory factory = g_factories[int( place )];
         factory && !m_modules[int( place )] )
        SetModule( place, factory() );
}

void ApplicationAbstract::StartModules( ApplicationStart first, ApplicationStart last )
{
    for ( ApplicationStart now = first; now <= last; now = ApplicationStart( int( now ) + 1 ) )
        for ( const auto& [place, start, outlivesShutdown] : cApplicationLifetimes )
            if ( start == now && g_factories[int( place )] && !m_modules[int( place )] )
                place == ApplicationPlace::UserServices ? InitPlatformServices() : StartModule( place );
}

void ApplicationAbstract::EndModules( bool thatOutliveShutdown )
{
    for ( const ApplicationLifetime& lifetime : std::views::reverse( cApplicationLifetimes ) )
        if ( lifetime.outlivesShutdown == thatOutliveShutdown )
            SetModule( lifetime.place, nullptr );
}

void ApplicationAbstract::UpdatePlatform( float seconds, bool updateAudio )
{
    const std::lock_guard lock( m_mutex );
    if ( !std::exchange( m_hasHadFrame, true ) )
    {
        StartModules( ApplicationStart::WorkOrFirstFrame, ApplicationStart::FirstFrame );
        m_frameTimer.Start(); // this is start-up too, and no part of the next step
    }
    for ( int place = 0; place < int( ApplicationPlace::Count ); ++place )
        if ( m_modules[place] && ( updateAudio || ApplicationPlace( place ) != ApplicationPlace::Sound ) )
        {
            const ProfilerScope zone( cZones[place] );
            m_modules[place]->Update( seconds );
        }
}

void ApplicationAbstract::OnSuspend()
{
    for ( const UniquePtr<ApplicationModule>& module : m_modules )
        if ( module )
            module->Suspend();
}

void ApplicationAbstract::OnResume()
{
    for ( const UniquePtr<ApplicationModule>& module : m_modules )
        if ( module )
            module->Resume();
}

int RunApplication( UniquePtr<ApplicationAbstract> application, Vector<UtfString> arguments )
{
    // Also when an exception passes; none is caught, so that one which ends the program is reported where it is thrown.
    struct Ending
    {
        ~Ending() noexcept( false ) { application.Shutdown(); }

        ApplicationAbstract& application;
    } ending{ *application };

    return application->Initialize( std::move( arguments ) ) ? application->Run() : EXIT_FAILURE;
}

} // namespace Vorl
