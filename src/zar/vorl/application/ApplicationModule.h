#pragma once

#include <iterator>

#include <platform/win32/Types.h>

#include <vorl/memory/UniquePtr.h>

namespace Vorl
{

/// The shell's places for modules, in the order in which a frame updates them.
enum class ApplicationPlace
{
    FileSystem,
    Resources,
    Sound,
    UserServices,
    Input,
    Actions,
    Interface,
    Video,
    Lighting,
    Console,
    Count
};

/// When the shell starts what has been filed for a place, unless the program has given it a module before.
enum class ApplicationStart
{
    Construction,     ///< of the application
    Initialize,       ///< at its end
    Work,             ///< right before the Work of a program that draws; others start it themselves
    WorkOrFirstFrame, ///< there too, and in other programs with the first frame
    FirstFrame
};

struct ApplicationLifetime
{
    ApplicationPlace place;
    ApplicationStart start;
    bool outlivesShutdown = false; ///< it ends with the application's destruction
};

/// Modules end in the opposite order of this table, each before those that it uses.
inline constexpr ApplicationLifetime cApplicationLifetimes[] = {
    { ApplicationPlace::FileSystem, ApplicationStart::Construction, true },
    { ApplicationPlace::Lighting, ApplicationStart::FirstFrame, true },
    { ApplicationPlace::Input, ApplicationStart::Initialize },
    { ApplicationPlace::Resources, ApplicationStart::Work },
    { ApplicationPlace::UserServices, ApplicationStart::Work },
    { ApplicationPlace::Sound, ApplicationStart::Work },
    { ApplicationPlace::Actions, ApplicationStart::Initialize },
    { ApplicationPlace::Video, ApplicationStart::WorkOrFirstFrame },
    { ApplicationPlace::Interface, ApplicationStart::WorkOrFirstFrame },
    { ApplicationPlace::Console, ApplicationStart::FirstFrame },
};
static_assert( std::size( cApplicationLifetimes ) == std::size_t( ApplicationPlace::Count ) );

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
