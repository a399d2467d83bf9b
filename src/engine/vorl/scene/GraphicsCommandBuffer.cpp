#include <vorl/scene/GraphicsCommandBuffer.h>

#include <thread>

#include <vorl/scene/GraphicsScene.h>
#include <vorl/scene/Renderable.h>

namespace Vorl
{

GraphicsCommandBuffer::Writer::Writer( GraphicsCommandBuffer& buffer )
{
    // Either this sees that the side has been closed, or whoever closes it sees this.
    for ( ;; --side->writers )
    {
        side = buffer.m_open;
        ++side->writers;
        if ( side == buffer.m_open )
            return;
    }
}

void GraphicsCommandBuffer::HandOver( CommandList<GraphicsScene>& target )
{
    Side& closed = *m_open.exchange( m_open == m_sides ? m_sides + 1 : m_sides );
    while ( closed.writers != 0 )
        std::this_thread::yield();
    closed.commands.Swap( target );
}

void AddRenderableGraphicsCmd::Execute( GraphicsScene& scene ) const
{
    scene.AddRenderable( *renderable );
}

void RemoveRenderableGraphicsCmd::Execute( GraphicsScene& scene ) const
{
    scene.RemoveRenderable( *renderable );
    renderable->ScheduleRelease();
}

} // namespace Vorl
