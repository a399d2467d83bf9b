#pragma once

#include <thread>

#include <vorl/scene/RenderFrame.h>

namespace Vorl
{

/// The render side of a scene: it takes over the states that the world flushes, and makes frames of them.
///
///     GraphicsFrameDriver driver( scene, renderer );
///     while ( isRunning )
///     {
///         world.Update( seconds );
///         driver.DrawFrame( seconds );
///     }
///
/// An update waits for the picture of the one before it. Where several come before a picture, as in a loop with fixed
/// steps, all but the last run with GraphicsScene::SetSuspended( true ).
///
/// Or `driver.StartThread()`, and the world goes on at its own rate. The scene stops when the driver goes.
class GraphicsFrameDriver
{
public:
    enum class Pace
    {
        Newest,       ///< the latest state as it is: for the thread that also updates the world
        OneStepBehind ///< the way from the state before to the latest: for another thread
    };

    GraphicsFrameDriver(
        SharedPtr<GraphicsScene> scene, RenderFrameListener& listener, Pace pace = Pace::Newest );
    ~GraphicsFrameDriver();

    /// Makes a frame, so many seconds after the last. False, and no frame, when the scene has stopped.
    bool DrawFrame( float seconds );

    /// From now on a thread of its own draws, one step behind: whenever a state comes, and in between up to that rate
    /// and for a quarter of its time.
    void StartThread( float framesPerSecond = 240 );

private:
    void Run( float framesPerSecond );
    void TakeOver( GraphicsLogicState& state );
    void GiveBackOlder();
    /// Moves the clock on, and finds where it stands between the two states.
    void SetTimes( RenderFrame& frame, const GraphicsLogicState& older );
    void Prepare( RenderFrame& frame, const GraphicsLogicState& older );
    void ShowCameras( RenderFrame& frame, const GraphicsLogicState& older );

    const SharedPtr<GraphicsScene> m_scene;
    RenderFrameListener& m_listener;
    Pace m_pace;
    GraphicsLogicState* m_older = nullptr;
    GraphicsLogicState* m_newer = nullptr;
    FrameTimes m_shown;
    std::uint64_t m_frameCount = 0;
    std::array<RenderFrame, 2> m_frames; ///< in turn
    Vector<FramePreparePair> m_pairs;
    std::jthread m_thread;
};

} // namespace Vorl
