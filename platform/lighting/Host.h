#pragma once

#include <atomic>
#include <condition_variable>
#include <functional>
#include <map>
#include <mutex>
#include <set>
#include <string>
#include <vector>

#include <platform/lighting/Aura.h>
#include <platform/lighting/Chroma.h>

namespace Lighting
{

/// What a Razer device was sent last.
struct ChromaDevice
{
    int effect = 0;
    std::vector<std::uint32_t> colors;
    int calls = 0;
};

struct Chroma
{
    bool installed = false;
    std::set<std::string> missing; ///< entry points that are not found
    int loads = 0;                 ///< that were not freed
    bool started = false;
    std::set<std::string> events;
    std::map<std::string, ChromaDevice> devices; ///< by their entry points
};

struct AuraColors
{
    using Table = std::map<int, std::uint32_t>;

    Table lights; ///< by their indices
    Table keys;   ///< by their codes
};

struct AuraDevice
{
    std::uint32_t type = 0;
    int lightCount = 1;
    bool hasKeys = false;
    bool broken = false; ///< every call about it fails

    AuraColors next;
    AuraColors shown; ///< as of the last Apply
    int applies = 0;
};

struct Aura
{
    bool installed = false;
    bool started = false;
    std::vector<AuraDevice> devices;
};

/// The lights behind the calls. Tests set and read its members, under its mutex while a worker runs:
///
///     Host& host = GetHost();
///     host.Reset();
///     host.aura = { .installed = true, .devices = { { cAuraKeyboard, 3, true } } };
///     ...
///     EXPECT_TRUE( host.WaitUntil( [&] { return host.aura.devices[0].shown.lights[2] == 0xFF; } ) );
struct Host
{
    void Reset();

    /// Asks `condition` under the mutex, now and after every Apply; false when ten seconds have passed.
    bool WaitUntil( const std::function<bool()>& condition );

    std::mutex mutex;
    std::condition_variable applied;

    std::set<std::string> failing; ///< entry points and methods, by their names
    Chroma chroma;
    Aura aura;
    std::atomic<int> auraObjects = 0; ///< that were not released
};

Host& GetHost();

} // namespace Lighting
