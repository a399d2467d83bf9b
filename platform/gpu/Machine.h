#pragma once

#include <condition_variable>
#include <deque>
#include <map>
#include <mutex>

#include <platform/gpu/Card.h>

/// The graphics cards behind DXGI and both versions of Direct3D. Vulkan carries out what they are told, on the
/// machine's own card or on its processor. They check it too, tell it to a Recorder (Work.h), and can be made to
/// look and to fail as a test wants.
namespace Gpu
{

struct Work;

/// When the queues that draw do their work. Copy queues never wait.
enum class Pace
{
    Free,
    OnDemand, ///< no sooner than somebody waits for it: the card is as far behind as it may be
    Held      ///< only what LetThrough allows
};

/// The computer with its cards, as tests drive it:
///
///     Machine& machine = GetMachine();
///     machine.Reset();
///     machine.cards[0].rayTracing = false;
///     machine.SetPace( Pace::OnDemand );
///     ...
///     EXPECT_THAT( machine.TakeComplaints(), IsEmpty() );
class Machine
{
public:
    /// One card with one output, and nothing that fails. No adapter or device may be left.
    void Reset();

    void SetPace( Pace pace );
    /// Lets so many submissions more run while the queues are held, and waits until those that are there have.
    void LetThrough( unsigned submissions = 1 );
    /// Waits until all that was submitted has run, whatever the pace.
    void Finish();

    /// The card does no more work, its fences jump to their end, and calls on it fail.
    void Lose( Card& card );

    /// Lets the function of that name answer `result`, a negative HRESULT, after `successes` calls more.
    void Fail( const std::string& function, std::int32_t result, unsigned times = 1, unsigned successes = 0 );
    /// Objects no longer offer the interface of that name, as on an older system.
    void Withhold( const std::string& interfaceName );

    /// What would be an error on a real card, from all devices; the first thousand.
    std::vector<std::string> TakeComplaints();

    std::deque<Card> cards = std::deque<Card>( 1 );
    bool tearing = true;
    bool debugLayerInstalled = true;
    /// Benchmarks of the engine itself leave draws and dispatches out.
    std::atomic<bool> draws = true;

    // The rest is for the software GPU itself and its faces.

    /// What a call of that function has to answer: 0, or a failure that was asked for.
    std::int32_t TakeFailure( std::string_view function );
    bool IsWithheld( std::string_view interfaceName );
    void Complain( const std::string& text );

    /// What the next device gets, as Direct3D 12 was told.
    std::atomic<bool> debugLayer = false;
    std::atomic<bool> gpuValidation = false;
    std::atomic<bool> breadcrumbs = false;

    /// Guards all fences and queues, and what follows.
    std::mutex mutex;
    std::condition_variable changed;
    std::vector<Work>* recordedWork = nullptr;

private:
    friend class Queue;

    struct Failure
    {
        std::int32_t result;
        unsigned times;
        unsigned successes;
    };

    Pace m_pace = Pace::Free;
    unsigned m_allowed = 0;   ///< submissions that may run although the queues are held
    unsigned m_finishing = 0; ///< threads in Finish
    std::vector<class Queue*> m_queues;
    std::map<std::string, Failure, std::less<>> m_failures;
    std::vector<std::string> m_withheld;
    std::vector<std::string> m_complaints;
};

Machine& GetMachine();

} // namespace Gpu
