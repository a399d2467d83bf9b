#pragma once

#include <vorl/base/UtfString.h>

namespace Vorl
{

/// Where the program keeps the user's data: a folder that exists, named after the
/// application, below the user's documents. Until the application has told its name, or when there is no
/// such place, which the log tells once, it is a folder below the temporary one.
UtfString GetUserFolderPath();

/// Where logs and crash reports go: there, or below the temporary folder when nothing can be written there.
UtfString GetReportFolderPath();

/// The application shell tells its name before anything is stored.
void SetUserFolderName( UtfStringView applicationName );

} // namespace Vorl
