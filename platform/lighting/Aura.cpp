#include <platform/lighting/Aura.h>

#include <functional>

#include <platform/lighting/Host.h>

namespace Lighting
{
namespace
{

/// Begins a call, or fails it. The host is the caller's while the lock lives.
std::unique_lock<std::mutex> Enter( const char* call )
{
    std::unique_lock lock( GetHost().mutex );
    if ( GetHost().failing.contains( call ) )
        throw AuraError( call );
    return lock;
}

AuraDevice& GetDevice( const char* call, int index )
{
    std::vector<AuraDevice>& devices = GetHost().aura.devices;
    if ( std::size_t( index ) >= devices.size() || devices[std::size_t( index )].broken )
        throw AuraError( call );
    return devices[std::size_t( index )];
}

template<class Interface>
struct Counted : Interface
{
    Counted() { ++GetHost().auraObjects; }

    ~Counted() override { --GetHost().auraObjects; }
};

class Light final : public Counted<IAuraLight>
{
public:
    Light( int device, AuraColors::Table AuraColors::*table, int number )
        : m_device( device )
        , m_table( table )
        , m_number( number )
    {
    }

    void SetColor( std::uint32_t color ) override
    {
        const auto lock = Enter( __func__ );
        ( GetDevice( __func__, m_device ).next.*m_table )[m_number] = color;
    }

private:
    int m_device;
    AuraColors::Table AuraColors::*m_table;
    int m_number;
};

template<class Element>
class Collection final : public Counted<IAuraCollection<Element>>
{
public:
    Collection( int count, std::function<std::unique_ptr<Element>( int )> make )
        : m_count( count )
        , m_make( std::move( make ) )
    {
    }

    int GetCount() override
    {
        const auto lock = Enter( __func__ );
        return m_count;
    }

    std::unique_ptr<Element> GetItem( int index ) override
    {
        const auto lock = Enter( __func__ );
        if ( index < 0 || index >= m_count )
            throw AuraError( __func__ );
        return m_make( index );
    }

private:
    int m_count;
    std::function<std::unique_ptr<Element>( int )> m_make;
};

class Keyboard final : public Counted<IAuraKeyboard>
{
public:
    explicit Keyboard( int device )
        : m_device( device )
    {
    }

    std::unique_ptr<IAuraLight> GetKeyLight( std::uint16_t keyCode ) override
    {
        const auto lock = Enter( __func__ );
        return std::make_unique<Light>( m_device, &AuraColors::keys, keyCode );
    }

private:
    int m_device;
};

class Device final : public Counted<IAuraDevice>
{
public:
    explicit Device( int index )
        : m_index( index )
    {
    }

    std::unique_ptr<IAuraLightCollection> GetLights() override
    {
        const auto lock = Enter( __func__ );
        return std::make_unique<Collection<IAuraLight>>( GetDevice( __func__, m_index ).lightCount,
            [device = m_index]( int light )
            { return std::make_unique<Light>( device, &AuraColors::lights, light ); } );
    }

    std::uint32_t GetType() override
    {
        const auto lock = Enter( __func__ );
        return GetDevice( __func__, m_index ).type;
    }

    void Apply() override
    {
        const auto lock = Enter( __func__ );
        AuraDevice& device = GetDevice( __func__, m_index );
        device.shown = device.next;
        ++device.applies;
        GetHost().applied.notify_all();
    }

    std::unique_ptr<IAuraKeyboard> QueryKeyboard() override
    {
        const auto lock = Enter( __func__ );
        return GetDevice( __func__, m_index ).hasKeys ? std::make_unique<Keyboard>( m_index ) : nullptr;
    }

private:
    int m_index;
};

class Service final : public Counted<IAuraService>
{
public:
    void Start() override
    {
        const auto lock = Enter( __func__ );
        GetHost().aura.started = true;
    }

    void Stop( std::uint32_t ) override
    {
        const auto lock = Enter( __func__ );
        GetHost().aura.started = false;
    }

    std::unique_ptr<IAuraDeviceCollection> Enumerate( std::uint32_t ) override
    {
        const auto lock = Enter( __func__ );
        return std::make_unique<Collection<IAuraDevice>>( int( GetHost().aura.devices.size() ),
            []( int index ) { return std::make_unique<Device>( index ); } );
    }
};

} // namespace

std::unique_ptr<IAuraService> CreateAuraService()
{
    const std::lock_guard lock( GetHost().mutex );
    return GetHost().aura.installed ? std::make_unique<Service>() : nullptr;
}

} // namespace Lighting
