#pragma once

#include <vorl/concurrent/CommandList.h>

namespace Vorl
{

class GraphicsScene;
class SynchronizableRenderable;

/// What the logic side asks the render side to do: any movable value that can be executed.
template<class Command>
concept GraphicsCmd = requires( Command command, GraphicsScene& scene )
{
    command.Execute( scene );
};

/// The commands of the logic state that is being filled. They run once, in order, when the render side takes that
/// state over, and before it is drawn.
///
///     scene.GetCommandBuffer().Emplace<AddRenderableGraphicsCmd>( renderable );
///
/// Any thread may place one at any time, without a lock. One that meets the flush is whole in the old state or in
/// the new one.
class GraphicsCommandBuffer
{
public:
    template<GraphicsCmd Command, class... Arguments>
    void Emplace( Arguments&&... arguments )
    {
        const Writer writer( *this );
        writer.side->commands.Record( [command = Command{ std::forward<Arguments>( arguments )... }](
                                          GraphicsScene& scene ) mutable { command.Execute( scene ); } );
    }

    /// Moves what has been placed into an empty list. For one thread at a time.
    void HandOver( CommandList<GraphicsScene>& target );

private:
    struct Side
    {
        CommandList<GraphicsScene> commands;
        std::atomic<int> writers = 0;
    };

    /// Keeps the open side from being handed over while it lives.
    struct Writer
    {
        explicit Writer( GraphicsCommandBuffer& buffer );

        ~Writer() { --side->writers; }

        Side* side;
    };

    Side m_sides[2];
    std::atomic<Side*> m_open = m_sides;
};

struct AddRenderableGraphicsCmd
{
    SynchronizableRenderable* renderable;

    void Execute( GraphicsScene& scene ) const;
};

/// Takes it out of the scene, and then schedules its release.
struct RemoveRenderableGraphicsCmd
{
    SynchronizableRenderable* renderable;

    void Execute( GraphicsScene& scene ) const;
};

} // namespace Vorl
