#include <vorl/lamp/AuraLampDevice.h>

#include <vorl/lamp/LampKeys.h>
#include <vorl/perf/ProfilerScope.h>
#include <vorl/report/Message.h>
#include <vorl/report/Report.h>

namespace Vorl
{

using namespace Lighting;

AuraLampDevice::AuraLampDevice( std::unique_ptr<IAuraDevice> device )
    : m_device( std::move( device ) )
    , m_type( m_device->GetType() )
{
    const std::unique_ptr<IAuraLightCollection> lights = m_device->GetLights();
    for ( int index = 0, count = lights->GetCount(); index < count; ++index )
        m_lights.push_back( lights->GetItem( index ) );
}

void AuraLampDevice::SetColor( LampColor color )
{
    const std::lock_guard lock( m_mutex );
    m_colors.all = color.Pack();
    for ( auto& [code, keyColor] : m_colors.keys )
        keyColor = color.Pack();
    m_changed = true;
}

void AuraLampDevice::SetKeyColor( int key, LampColor color )
{
    const LampKey* light =
        m_type == cAuraKeyboard || m_type == cAuraNotebookKeyboard ? FindLampKey( key ) : nullptr;
    if ( !light )
        return;
    const std::lock_guard lock( m_mutex );
    m_colors.keys[light->auraCode] = color.Pack();
    m_changed = true;
}

AuraLampDevice::Colors AuraLampDevice::TakeColors()
{
    const std::lock_guard lock( m_mutex );
    m_changed = false;
    return m_colors;
}

void AuraLampDevice::Update()
{
    if ( !m_changed )
        return;
    try
    {
        if ( const Colors colors = TakeColors(); m_device )
            Send( colors );
    }
    catch ( const AuraError& error )
    {
        LogWithLocation( Message(
            "Warning: an AURA device of type ", m_type, " stays dark, as ", error.what(), " failed" ) );
        m_lights.clear();
        m_device.reset();
    }
}

void AuraLampDevice::Send( const Colors& colors )
{
    for ( const std::unique_ptr<IAuraLight>& light : m_lights )
        light->SetColor( colors.all );
    if ( const std::unique_ptr<IAuraKeyboard> keyboard =
             colors.keys.empty() ? nullptr : m_device->QueryKeyboard() )
        for ( const auto& [code, color] : colors.keys )
            keyboard->GetKeyLight( code )->SetColor( color );
    const ProfilerScope zone( "AuraLampDevice::Apply" );
    m_device->Apply();
}

} // namespace Vorl
