#include <vorl/lamp/RazerChromaSdk.h>

namespace Vorl
{

using namespace Lighting;

RazerChromaSdk::RazerChromaSdk()
    : m_library( LoadLibraryA( "RzChromaSDK64.dll" ) )
{
    const auto init = Find<ChromaControl>( "Init" );
    m_isStarted = init && init() == 0;
    if ( m_isStarted )
        m_event = CreateEventA( true, false, "{4784D90A-1179-4F7D-8558-52511D809190}" );
}

RazerChromaSdk::~RazerChromaSdk()
{
    if ( m_event )
        CloseHandle( m_event );
    if ( const auto unInit = Find<ChromaControl>( "UnInit" ); unInit && m_isStarted )
        unInit();
    if ( m_library )
        FreeLibrary( m_library );
}

} // namespace Vorl
