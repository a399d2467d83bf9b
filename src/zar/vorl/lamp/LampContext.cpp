#include <vorl/lamp/LampContext.h>

#include <vorl/application/ApplicationAbstract.h>
#include <vorl/perf/ProfilerScope.h>
#include <vorl/platform/Thread.h>
#include <vorl/report/Message.h>
#include <vorl/report/Report.h>

namespace Vorl
{

namespace
{

constinit LampContext* g_context = nullptr;
constinit std::atomic<bool> g_isAsusDisabled = false;

const bool s_filed = FileApplicationModule(
    ApplicationPlace::Lighting, []() -> UniquePtr<ApplicationModule> { return MakeUnique<LampContext>(); } );

void UpdateDevice( LampDevice& device )
{
    const ProfilerScope zone( "LampDeviceUpdate" );
    device.Update();
}

} // namespace

void EnableASUSIntegration()
{
    g_isAsusDisabled = false;
}

void DisableASUSIntegration()
{
    g_isAsusDisabled = true;
}

LampContext* GetLampContext()
{
    if ( ApplicationAbstract* application = ApplicationAbstract::Instance(); application && !g_context )
        application->SetModule( ApplicationPlace::Lighting, MakeUnique<LampContext>() );
    return g_context;
}

LampContext::LampContext()
{
    if ( !g_isAsusDisabled )
        StartAura();
    if ( m_razer.IsStarted() )
        for ( const RazerLampDevice::Kind& kind : RazerLampDevice::cKinds )
            m_razerDevices.push_back( MakeUnique<RazerLampDevice>( m_razer, kind ) );
    if ( !m_auraDevices.empty() )
        m_worker = std::thread( &LampContext::Run, this );
    g_context = this;
}

LampContext::~LampContext()
{
    g_context = nullptr;
    m_running = false;
    WakeWorker();
    if ( m_worker.joinable() )
        m_worker.join();
    m_razerDevices.clear();
    m_auraDevices.clear();
    try
    {
        if ( m_aura )
            m_aura->Stop( 0 );
    }
    catch ( const Lighting::AuraError& )
    {
        LogWithLocation( "Warning: the AURA service could not be stopped" );
    }
}

void LampContext::StartAura()
{
    try
    {
        if ( !( m_aura = Lighting::CreateAuraService() ) )
            return;
        m_aura->Start();
        const auto devices = m_aura->Enumerate( 0 );
        const int count = devices->GetCount();
        if ( IsLoggingEnabled() )
            LogWithLocation( Message( "LampContextWin32: ", count, " AURA device(s)" ) );
        for ( int index = 0; index < count; ++index )
        {
            auto device = devices->GetItem( index );
            if ( IsLoggingEnabled() )
                LogWithLocation( Message( "AURA device id: ", index, " type: ", device->GetType() ) );
            m_auraDevices.push_back( MakeUnique<AuraLampDevice>( std::move( device ) ) );
        }
    }
    catch ( const Lighting::AuraError& )
    {
        m_aura.reset();
        m_auraDevices.clear();
    }
}

void LampContext::Update( float seconds )
{
    const ProfilerScope zone( "LampContextUpdate" );
    if ( ( m_secondsWaited += seconds ) < 1.0f / 60 )
        return;
    m_secondsWaited = 0;
    for ( const UniquePtr<RazerLampDevice>& device : m_razerDevices )
        UpdateDevice( *device );
}

void LampContext::Run()
{
    SetCurrentThreadName( "LampContext" );
    for ( ;; )
    {
        const unsigned seen = m_changeCount;
        const bool isLastPass = !m_running;
        const ProfilerScope zone( "LampContextWin32Worker" );
        for ( const UniquePtr<AuraLampDevice>& device : m_auraDevices )
            if ( device->HasChanged() )
                UpdateDevice( *device );
        if ( isLastPass )
            return;
        const ProfilerScope sleep( "WorkerSleep" );
        m_changeCount.wait( seen );
    }
}

void LampContext::WakeWorker()
{
    ++m_changeCount;
    m_changeCount.notify_one();
}

template<class Function>
void LampContext::ChangeDevices( Function function )
{
    for ( const UniquePtr<RazerLampDevice>& device : m_razerDevices )
        function( *device );
    for ( const UniquePtr<AuraLampDevice>& device : m_auraDevices )
        function( *device );
    WakeWorker();
}

void LampContext::SetColor( LampColor color )
{
    ChangeDevices( [color]( LampDevice& device ) { device.SetColor( color ); } );
}

void LampContext::SetKeysColor( std::span<const int> keys, LampColor color )
{
    ChangeDevices(
        [&]( LampDevice& device )
        {
            for ( const int key : keys )
                device.SetKeyColor( key, color );
        } );
}

} // namespace Vorl
