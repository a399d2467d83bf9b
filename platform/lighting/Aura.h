#pragma once

#include <cstdint>
#include <memory>
#include <stdexcept>

/// The lighting service of ASUS. Its objects are released with their pointers, in any order.
/// A call that fails throws AuraError; none answers null unless it says so.
namespace Lighting
{

/// Its text is the name of the call.
struct AuraError : std::runtime_error
{
    using std::runtime_error::runtime_error;
};

inline constexpr std::uint32_t cAuraKeyboard = 0x80000;
inline constexpr std::uint32_t cAuraNotebookKeyboard = 0x81000;

class IAuraLight
{
public:
    virtual ~IAuraLight() = default;

    /// It shows after the device's Apply.
    virtual void SetColor( std::uint32_t color ) = 0;
};

template<class Element>
class IAuraCollection
{
public:
    virtual ~IAuraCollection() = default;

    virtual int GetCount() = 0;
    virtual std::unique_ptr<Element> GetItem( int index ) = 0;
};

using IAuraLightCollection = IAuraCollection<IAuraLight>;

class IAuraKeyboard
{
public:
    virtual ~IAuraKeyboard() = default;

    virtual std::unique_ptr<IAuraLight> GetKeyLight( std::uint16_t keyCode ) = 0;
};

class IAuraDevice
{
public:
    virtual ~IAuraDevice() = default;

    virtual std::unique_ptr<IAuraLightCollection> GetLights() = 0;
    virtual std::uint32_t GetType() = 0;
    virtual void Apply() = 0;

    /// Null for a device whose keys cannot be reached.
    virtual std::unique_ptr<IAuraKeyboard> QueryKeyboard() = 0;
};

using IAuraDeviceCollection = IAuraCollection<IAuraDevice>;

class IAuraService
{
public:
    virtual ~IAuraService() = default;

    virtual void Start() = 0;
    virtual void Stop( std::uint32_t reserved ) = 0;

    /// Type 0 asks for all devices.
    virtual std::unique_ptr<IAuraDeviceCollection> Enumerate( std::uint32_t type ) = 0;
};

/// Null when the service is not installed.
std::unique_ptr<IAuraService> CreateAuraService();

} // namespace Lighting
