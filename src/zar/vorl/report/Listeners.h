#pragma once

#include <vorl/report/Report.h>

namespace Vorl
{

/// Hands a report to every listener.
void NotifyListeners( const Report& report );

} // namespace Vorl
