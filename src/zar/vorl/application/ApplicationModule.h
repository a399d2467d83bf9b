#pragma once

#include <platform/win32/Types.h>

#include <vorl/memory/UniquePtr.h>

namespace Vorl
{

/// The shell's places for modules, in the order in which a frame updates them.
enum class ApplicationPlace
{
    FileSystem,   ///< from the application's construction to its destruction
    Resources,    ///< the program starts it
    Sound,        ///< the program starts it
    UserServices, ///< the program starts it
    Input,        ///< from the end of Initialize to the end of Shutdown
    Actions,      ///< as long as Input, whose devices it reads
    Interface, ///< from the first frame on, or from when the program starts it; it ends before all that it uses
    Video,     ///< the same
    Lighting, ///< from the first frame to the application's destruction
    Console,  ///< from the first frame on
    Count
};

/// What the application runs beside the program's own work. A module of the engine takes its place without
/// the shell knowing it: it files how it is made while static objects are constructed,
///
///     static const bool s_filed = FileApplicationModule( ApplicationPlace::Lighting,
///         []() -> UniquePtr<ApplicationModule> { return MakeUnique<LampContext>(); } );
///
/// or, where the program has a say in it, the program gives it to ApplicationAbstract::SetModule.
class ApplicationModule
{
public:
    virtual ~ApplicationModule() = default;

    /// Once in every frame that is not paused.
    virtual void Update( float ) {}

    /// Sees every message of the window; false keeps it from the others and from the system.
    virtual bool HandleWindowMessage( Win32::HWND, unsigned, Win32::WPARAM, Win32::LPARAM ) { return true; }

    virtual void Suspend() {}

    virtual void Resume() {}
};

using ApplicationModuleFactory = UniquePtr<ApplicationModule> ( * )();

/// Always true, so that a static object can hold it.
bool FileApplicationModule( ApplicationPlace place, ApplicationModuleFactory factory );

} // namespace Vorl
