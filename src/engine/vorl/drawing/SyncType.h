#pragma once

#include <cstdint>

namespace Vorl
{

/// How often the geometry of a component is expected to change: its `sync_type`.
enum SyncType : std::uint8_t
{
    SYNC_EVERY_FRAME,
    SYNC_ON_CHANGE
};

} // namespace Vorl
