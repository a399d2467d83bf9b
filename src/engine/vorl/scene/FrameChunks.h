#pragma once

#include <functional>

#include <vorl/scene/GraphicsScene.h>

namespace Vorl
{

/// The steps of all kinds, as they are when it is made: so they stay for one frame of one side.
class FrameChunks
{
public:
    explicit FrameChunks( const GraphicsScene& scene );

    /// Calls the function with ( RenderableType, RenderableFrameSteps& ) for each kind.
    template<class Function>
    void ForEachKind( Function function ) const
    {
        for ( int type = 0; type < RT_COUNT; ++type )
            if ( m_steps[type] )
                function( RenderableType( type ), *m_steps[type] );
    }

    /// Cuts nodes that are in order into chunks of one kind, and has the workers call the function with each.
    void ForEachChunk( std::span<FrameNode> nodes,
        const std::function<void( RenderableFrameSteps&, std::span<FrameNode> )>& function ) const;

private:
    std::array<SharedPtr<RenderableFrameSteps>, RT_COUNT> m_steps;
};

} // namespace Vorl
