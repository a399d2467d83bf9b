#pragma once

#include <functional>

#include <vorl/serialization/SerializationArchive.h>

/// Key-value files in the user's folder.
namespace Yard
{

using Content = std::function<bool( Vorl::SerializationArchive& file )>;

bool HasUserFile( const char* name );

/// False when there is no such file, and after a report when it is broken.
bool ReadUserFile( const char* name, const Content& read );

/// False after a report; the file is then as it was.
bool WriteUserFile( const char* name, const Content& write );

} // namespace Yard
