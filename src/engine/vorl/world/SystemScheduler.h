#pragma once

#include <vorl/base/Vector.h>
#include <vorl/concurrent/Executor.h>

namespace Vorl
{

class System;

/// Runs systems in the order that they ask for, and beside each other where their components allow it.
///
/// It puts them into stages. A system has a later stage than those that it runs after, and one that writes
/// all components has a stage for itself. Systems that would get into each other's way run in the order in
/// which they were added, unless what they run after demands the other one. What the systems of a stage have
/// recorded is done at its end, one system after the other. So a frame comes out the same on any number of
/// threads.
class SystemScheduler
{
public:
    /// Adds a system that runs after others. Those that are null or not in the schedule do not matter.
    void AddSystem( System& system, Vector<System*> after = {} );

    void Clear();

    /// Runs every system once. The calling thread takes part, and returns when all is done. What a system
    /// throws is reported.
    void Run( float deltaTime, Executor& executor );

private:
    struct Node
    {
        System* system;
        Vector<System*> after;
        int predecessorCount = 0;    ///< in the same stage
        Vector<int> successors = {}; ///< their places in the stage
    };

    class StageRun;

    static bool RunsAfter( const Node& node, const Node& other );
    static bool Conflict( const Node& node, const Node& other );
    void PrepareStages();
    void Place( Node node );

    Vector<Node> m_nodes;
    Vector<Vector<Node>> m_stages; ///< empty until they are prepared
    int m_firstOpenStage = 0;      ///< behind the last system that has a stage for itself
};

} // namespace Vorl
