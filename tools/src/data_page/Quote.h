#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace DataPage
{

/// A block of a file below `samples/`, as it stands there, or the whole file. The words lead to it, each being the
/// beginning of a line in the block before:
///
///     Quote( "gui/widgets.gui", { "layout", "volume" } )
///
/// Throws when there is none.
std::string Quote( const std::string& file, const std::vector<std::string_view>& words = {} );

} // namespace DataPage
