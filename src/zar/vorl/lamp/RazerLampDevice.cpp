#include <vorl/lamp/RazerLampDevice.h>

#include <algorithm>
#include <optional>
#include <utility>

#include <vorl/lamp/LampKeys.h>
#include <vorl/perf/ProfilerScope.h>

namespace Vorl
{

static constexpr int cNoEffect = 0;

/// Has a key show its own colour, be it black.
static constexpr std::uint32_t cKeyIsSet = 0x01000000;

RazerLampDevice::RazerLampDevice( const RazerChromaSdk& sdk, const Kind& kind )
    : m_kind( kind )
    , m_createEffect( sdk.Find<Lighting::ChromaCreateEffect>( kind.entryPoint ) )
    , m_colors( kind.lightCount * ( kind.hasKeys ? 2 : 1 ) )
{
    Send( cNoEffect, nullptr );
}

RazerLampDevice::~RazerLampDevice()
{
    Send( cNoEffect, nullptr );
}

void RazerLampDevice::Send( int effect, const std::uint32_t* colors ) const
{
    if ( m_createEffect )
        m_createEffect( effect, colors, nullptr );
}

void RazerLampDevice::Update()
{
    std::optional<ProfilerScope> zone;
    if ( m_kind.hasKeys )
        zone.emplace( "RazerKeyboardLampDevice" );
    if ( std::exchange( m_changed, false ) )
        Send( m_kind.effect, m_colors.data() );
}

void RazerLampDevice::SetColor( LampColor color )
{
    std::fill( std::fill_n( m_colors.begin(), m_kind.lightCount, color.Pack() ), m_colors.end(), 0 );
    m_changed = true;
}

void RazerLampDevice::SetKeyColor( int key, LampColor color )
{
    const LampKey* light = m_kind.hasKeys ? FindLampKey( key ) : nullptr;
    if ( !light )
        return;
    m_colors[m_kind.lightCount + light->razerRow * cKeyboardColumns + light->razerColumn] =
        color.Pack() | cKeyIsSet;
    m_changed = true;
}

} // namespace Vorl
