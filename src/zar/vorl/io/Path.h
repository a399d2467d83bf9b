#pragma once

#include <vorl/base/UtfString.h>

/// Paths are engine text with "\" between their parts, on every system. A path that comes from elsewhere and
/// may hold "/" goes through ToNativePath first. What calls the system with a path takes it through
/// ToSystemPath; the functions here and NativeFilePosix do that themselves.
namespace Vorl
{

/// Replaces every "/" by "\".
void ConvertToNativePathSeparators( UtfString& path );
UtfString ToNativePath( UtfStringView path );

/// The path as this system's own calls want it.
UtfString ToSystemPath( UtfStringView path );

/// Adds a component with one separator between the two. An empty path becomes the component.
void AppendPath( UtfString& path, UtfStringView component );

/// What follows the last separator.
UtfString GetFileName( UtfStringView path );

/// The file name before its last point.
UtfString GetFileNameWithoutExtension( UtfStringView path );

/// What precedes the last separator; a path without one is returned whole.
UtfString GetDirectory( UtfStringView path );

/// What follows the last point of the file name, as a view into `path`; empty when there is none.
UtfStringView GetExtension( UtfStringView path );

bool IsDirectory( UtfStringView path );

/// Makes one directory; answers 0, or -1 when it cannot be made.
int MakeDirectory( UtfStringView path );

/// Makes every missing directory of the path; answers 0, or -1 at the first that cannot be made.
int CreateDirectories( UtfStringView path );

} // namespace Vorl
