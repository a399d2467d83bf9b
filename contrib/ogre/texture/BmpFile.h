#pragma once

#include <string>

namespace Vorl
{

/// Turns what the library's codec refuses or takes wrongly into what it knows: the newer headers, the order of colours
/// that these tell, and runs that end with a row. The file has been checked. Throws for colours of an odd width.
void SimplifyBmpFile( std::string& bytes );

} // namespace Vorl
