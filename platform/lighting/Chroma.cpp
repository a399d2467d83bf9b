#include <platform/lighting/Chroma.h>

#include <platform/lighting/Host.h>

namespace Lighting
{

struct Library
{
};

struct Event
{
    std::string name;
};

namespace
{

constexpr int cChromaFailure = 1;

struct DeviceKind
{
    const char* entryPoint;
    std::size_t colorCount;
};

constexpr DeviceKind cKinds[] = { { "CreateKeyboardEffect", 2 * 6 * 22 }, { "CreateMouseEffect", 30 },
    { "CreateHeadsetEffect", 5 }, { "CreateMousepadEffect", 15 }, { "CreateKeypadEffect", 4 * 5 },
    { "CreateChromaLinkEffect", 5 } };

template<bool Starts>
int Control()
{
    Host& host = GetHost();
    const std::lock_guard lock( host.mutex );
    if ( host.failing.contains( Starts ? "Init" : "UnInit" ) )
        return cChromaFailure;
    host.chroma.started = Starts;
    return 0;
}

template<std::size_t Kind>
int CreateEffect( int effect, const std::uint32_t* colors, void* )
{
    Host& host = GetHost();
    const std::lock_guard lock( host.mutex );
    if ( !host.chroma.started || host.failing.contains( cKinds[Kind].entryPoint ) )
        return cChromaFailure;
    ChromaDevice& device = host.chroma.devices[cKinds[Kind].entryPoint];
    device.effect = effect;
    device.colors.assign( colors, colors + ( colors ? cKinds[Kind].colorCount : 0 ) );
    ++device.calls;
    return 0;
}

FARPROC FindEntryPoint( std::string_view name )
{
    constexpr ChromaCreateEffect cEffects[std::size( cKinds )] = { &CreateEffect<0>, &CreateEffect<1>,
        &CreateEffect<2>, &CreateEffect<3>, &CreateEffect<4>, &CreateEffect<5> };
    for ( std::size_t kind = 0; kind < std::size( cKinds ); ++kind )
        if ( name == cKinds[kind].entryPoint )
            return reinterpret_cast<FARPROC>( cEffects[kind] );
    if ( name == "Init" || name == "UnInit" )
        return reinterpret_cast<FARPROC>( name == "Init" ? &Control<true> : &Control<false> );
    return nullptr;
}

} // namespace

HMODULE LoadLibraryA( const char* name )
{
    static Library s_library;
    Host& host = GetHost();
    const std::lock_guard lock( host.mutex );
    if ( !host.chroma.installed || std::string_view( name ) != "RzChromaSDK64.dll" )
        return nullptr;
    ++host.chroma.loads;
    return &s_library;
}

FARPROC GetProcAddress( HMODULE library, const char* name )
{
    const std::lock_guard lock( GetHost().mutex );
    return library && !GetHost().chroma.missing.contains( name ) ? FindEntryPoint( name ) : nullptr;
}

void FreeLibrary( HMODULE library )
{
    const std::lock_guard lock( GetHost().mutex );
    if ( library )
        --GetHost().chroma.loads;
}

HANDLE CreateEventA( bool, bool, const char* name )
{
    const std::lock_guard lock( GetHost().mutex );
    GetHost().chroma.events.insert( name );
    return new Event{ name };
}

void CloseHandle( HANDLE event )
{
    const std::lock_guard lock( GetHost().mutex );
    if ( event )
        GetHost().chroma.events.erase( event->name );
    delete event;
}

} // namespace Lighting
