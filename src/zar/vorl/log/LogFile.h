#pragma once

#include <string_view>

namespace Vorl
{

/// Appends to "vorl_logs.txt" in the user's folder, which every run starts anew. The first text opens it;
/// while that fails, every text is lost and the next one tries again.
/// A run that finds the file in use by another one takes "vorl_logs_2.txt", and so on.
void WriteToLogFile( std::string_view text );

/// Has the log go on in the present user folder. The application shell calls it once it has told its name,
/// because lines that were written earlier stand in the temporary folder.
void MoveLogToUserFolder();

/// Copies the log as it stands into another file, for crash reports.
void CreateMemDumpLog( const char* path );

} // namespace Vorl
