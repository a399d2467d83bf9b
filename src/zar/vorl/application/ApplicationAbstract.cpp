#include <vorl/application/ApplicationAbstract.h>

#include <cstdlib>

#include <vorl/base/LogicTimer.h>
#include <vorl/concurrent/TaskScheduler.h>
#include <vorl/io/Path.h>
#include <vorl/perf/ProfilerScope.h>
#include <vorl/perf/TraceFile.h>
#include <vorl/platform/UserFolder.h>
#include <vorl/reflection/TypeRegistrar.h>
#include <vorl/reflection/TypeRegistry.h>
#include <vorl/report/LogFile.h>
#include <vorl/report/Report.h>

namespace Vorl
{

namespace
{
constinit std::atomic<ApplicationAbstract*> g_application = nullptr;
constinit ApplicationModuleFactory g_factories[int( ApplicationPlace::Count )]{};

/// The profiler's names of the modules' updates.
constexpr const char* cZones[] = {
    "FileSystem", "Resources", "Audio", "UserServices", "InputContext", "LampContext", "Console" };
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
    m_frameTimer.Start();
    // Types are registered by one thread; the file system starts the first other one.
    GetTypeRegistrar().RunAll( GetTypeRegistry() );
    StartModule( ApplicationPlace::FileSystem );
}

ApplicationAbstract::~ApplicationAbstract()
{
    SetModule( ApplicationPlace::FileSystem, nullptr );
    g_application = nullptr;
}

ApplicationAbstract* ApplicationAbstract::Instance()
{
    return g_application;
}

bool ApplicationAbstract::Initialize( Vector<UtfString> arguments )
{
    m_arguments = std::move( arguments );
    SetUserFolderName( m_desc.m_name );
    MoveLogToUserFolder();
    InitTaskScheduler();
    return true;
}

int ApplicationAbstract::Run()
{
    PreRun();
    while ( !m_exitRequested )
    {
        if ( HandleMessage() )
            continue;
        const ProfilerFrameScope frame( "Frame" );
        const float seconds = m_frameTimer.Lap();
        if ( !m_paused )
        {
            LogicTimer::Advance( std::int64_t( seconds * 1e6f ) );
            UpdatePlatform( seconds );
        }
        OnFrame( seconds );
    }
    return m_exitCode;
}

void ApplicationAbstract::Shutdown()
{
    // Tasks may use the modules, so they come to their end first.
    ShutdownTaskScheduler();
    for ( const ApplicationPlace place : { ApplicationPlace::Console, ApplicationPlace::Sound,
              ApplicationPlace::UserServices, ApplicationPlace::Resources, ApplicationPlace::Input } )
        SetModule( place, nullptr );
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
    if ( const ApplicationModuleFactory factory = g_factories[int( place )] )
        SetModule( place, factory() );
}

void ApplicationAbstract::UpdatePlatform( float seconds, bool updateAudio )
{
    const std::lock_guard lock( m_mutex );
    if ( !std::exchange( m_hasHadFrame, true ) )
    {
        StartModule( ApplicationPlace::Lighting );
        StartModule( ApplicationPlace::Console );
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
    const int exitCode =
        application->Initialize( std::move( arguments ) ) ? application->Run() : EXIT_FAILURE;
    application->Shutdown();
    return exitCode;
}

} // namespace Vorl
