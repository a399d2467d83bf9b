#pragma once

#include <deque>
#include <functional>

#include <platform/gpu/Commands.h>
#include <platform/gpu/Device.h>
#include <platform/gpu/Work.h>
#include <platform/win32/Event.h>

namespace Gpu
{

/// A number that queues raise when they get there.
class Fence
{
public:
    Fence( const Card& card, std::uint64_t value )
        : m_card( card )
        , m_value( value )
    {
    }

    /// All ones once the card is lost.
    std::uint64_t GetValue() const;
    void Signal( std::uint64_t value );

    void Wait( std::uint64_t value );
    /// Whether the value is there. Else the queue hurries as if somebody waited.
    bool Poll( std::uint64_t value );
    void SetEventAt( std::uint64_t value, Win32::HANDLE event );

private:
    friend class Queue;

    std::uint64_t Read() const { return m_card.lost ? ~std::uint64_t() : m_value; }

    void Write( std::uint64_t value );

    const Card& m_card;
    std::uint64_t m_value;
    std::uint64_t m_wanted = 0; ///< the highest value that somebody has waited for
    std::vector<std::pair<std::uint64_t, Win32::HANDLE>> m_events;
};

/// Hands on to Vulkan what it is given, in order, on a thread of its own and at the machine's pace.
class Queue
{
public:
    enum Kind
    {
        Drawing,
        Copying
    };

    Queue( std::shared_ptr<Device> device, Kind kind );
    /// Complains of lists that have not run, and runs them.
    ~Queue();

    /// One submission: buffers keep their states from list to list.
    void Submit( std::span<const std::shared_ptr<CommandList>> lists );
    void Signal( std::shared_ptr<Fence> fence, std::uint64_t value );

    Device& GetDevice() const { return *m_device; }

private:
    friend class Machine;

    /// A list or a signal.
    struct Item
    {
        std::shared_ptr<CommandList> list;
        bool last = false; ///< of its submission
        std::shared_ptr<Fence> fence;
        std::uint64_t value = 0;
    };

    /// A submission that Vulkan works on, or a signal behind one.
    struct Running
    {
        std::vector<Item> items;
        std::uint64_t batch = 0; ///< the last that has to do with it; 0: none
        std::vector<std::function<void()>> calls;
        std::vector<Gpu::Work> work;
    };

    using Lock = std::unique_lock<std::mutex>;

    // Under the machine's mutex.
    bool MayGoOn() const;

    bool IsBusy() const { return !m_running.empty() || MayGoOn(); }

    void TakeOn( Lock& lock );
    /// Waits for the first that is running.
    void Complete( Lock& lock );

    void Work();

    const std::shared_ptr<Device> m_device;
    const Kind m_kind;
    std::vector<Item> m_items;
    // Numbers of items since the beginning.
    std::uint64_t m_given = 0;
    std::uint64_t m_due = 0; ///< for Machine::Finish
    std::uint64_t m_done = 0;
    std::deque<Running> m_running;
    bool m_ending = false;
    std::thread m_thread;
};

} // namespace Gpu
