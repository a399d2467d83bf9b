#include <vorl/config/ConfigVariable.h>
#include <vorl/log/DeveloperBox.h>
#include <vorl/log/DeveloperBoxContext.h>

namespace Vorl
{

namespace
{

// Reports are also made before these exist, when no box is shown, and after all other static objects are
// gone, so they are never destroyed.
const ConfigVariable<bool>* g_showAssertDialog = new ConfigVariable<bool>( "show_assert_dialog", 4, true );
const ConfigVariable<bool>* g_showCrashDialog = new ConfigVariable<bool>( "show_crash_dialog", 4, true );

} // namespace

bool IsAssertDialogSuppressed( const char* location )
{
    return !g_showAssertDialog || !g_showAssertDialog->Get() ||
           GetDeveloperBoxContext()->ConsumeIgnore( location );
}

bool IsCrashDialogEnabled()
{
    return g_showCrashDialog && g_showCrashDialog->Get();
}

} // namespace Vorl
