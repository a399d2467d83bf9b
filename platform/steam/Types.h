#pragma once

#include <cstdint>

/// The part of Steam that the engine calls, under the names it has there. A small platform in memory answers
/// the calls; tests drive it through GetHost (Host.h). Everything happens on one thread.
namespace Steam
{

using SteamId = std::uint64_t;
using AppId = std::uint32_t;

/// A call whose answer comes later, to the CCallResult that holds it; 0 when nothing was started.
using CallHandle = std::uint64_t;

enum class Result : std::int32_t
{
    None = 0,
    Ok = 1,
    Fail = 2,
    FileNotFound = 9,
    Timeout = 16,
    NotLoggedOn = 21,
    Banned = 24
};

} // namespace Steam
