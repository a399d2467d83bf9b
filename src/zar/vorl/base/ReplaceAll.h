#pragma once

#include <vorl/base/UtfString.h>

namespace Vorl
{

/// A copy of the text in which every occurrence of `search`, found from left to right, is replaced. An empty
/// `search` occurs nowhere.
UtfString ReplaceAll( UtfStringView text, UtfStringView search, UtfStringView replacement );

} // namespace Vorl
