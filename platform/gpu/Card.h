#pragma once

#include <atomic>
#include <cstdint>
#include <string>
#include <vector>

namespace Gpu
{

inline constexpr std::uint64_t cGibibyte = std::uint64_t( 1 ) << 30;

struct Mode
{
    unsigned width = 0;
    unsigned height = 0;
    unsigned frequency = 60;
    bool scaled = false; ///< listed only for those who ask for such
};

/// A socket of a card, with one of Win32::Host::monitors at it.
struct Output
{
    std::size_t monitor = 0;
    bool attached = true;
    std::vector<Mode> modes{ { 800, 600 }, { 1280, 720 }, { 1920, 1080 } };
    std::vector<float> gammaCurve; ///< the red one, as last set
};

/// What a lost card tells of its end. The numbers are those of Direct3D 12.
struct Crash
{
    struct List
    {
        std::wstring queueName;
        std::wstring listName;
        std::vector<int> operations;
        unsigned completed = 0;
    };

    struct Allocation
    {
        int type = 0;
        std::wstring name;
    };

    std::vector<List> lists;
    std::uint64_t faultAddress = 0; ///< 0: there was no page fault
    std::vector<Allocation> existing;
    std::vector<Allocation> freed;
};

/// A graphics card. Tests describe it before a device is made on it, and read what has happened on it.
struct Card
{
    std::wstring name = L"Software GPU";
    unsigned vendorId = 0;
    unsigned deviceId = 1;
    std::uint64_t driverVersion = 0x0001000200030004;
    std::uint64_t dedicatedMemory = 4 * cGibibyte;
    bool software = false; ///< the kind that the system offers where there is no card
    std::vector<Output> outputs = std::vector<Output>( 1 );

    bool direct3D11 = true;
    bool direct3D11_1 = true;          ///< else the runtime does not even know that feature level
    bool driverCommandLists = true;    ///< else Direct3D 11 emulates them
    bool constantBufferOffsets = true; ///< in Direct3D 11

    bool direct3D12 = true;
    unsigned shaderModel = 0x65;
    unsigned rootSignatureVersion = 2; ///< 1: 1.0, 2: 1.1
    bool rayTracing = true;
    unsigned shadingRateTileSize = 16; ///< 0: no shading-rate images
    bool minPrecision16 = true;
    Crash crash;

    // These may change at any time.
    std::atomic<std::uint64_t> localBudget = 4 * cGibibyte;
    std::atomic<std::uint64_t> nonLocalBudget = 8 * cGibibyte;

    std::atomic<bool> lost = false; ///< see Machine::Lose
    std::atomic<std::uint64_t> localUsage = 0;
    std::atomic<std::uint64_t> nonLocalUsage = 0;
    std::atomic<unsigned> evictions = 0; ///< of single resources, as the next
    std::atomic<unsigned> restorations = 0;
    std::atomic<unsigned> writeBarriers = 0; ///< that have run
    std::atomic<unsigned> presents = 0;
    std::atomic<unsigned> lastSyncInterval = 0;
    std::atomic<unsigned> lastPresentFlags = 0;
};

} // namespace Gpu
