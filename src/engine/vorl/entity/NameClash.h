#pragma once

#include <typeinfo>

namespace Vorl
{

/// Components and events are known by their class name without its scopes. This reports two that share one,
/// such as `Door::Finished` and `Lift::Finished`; `kind` is what they are, in the plural.
void ReportNameClash( const char* kind, const std::type_info& first, const std::type_info& second );

} // namespace Vorl
