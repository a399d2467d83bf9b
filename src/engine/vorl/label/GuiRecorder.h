#pragma once

#include <contrib/ogre/render/DrawOperation.h>
#include <vorl/drawing/RenderContext.h>
#include <vorl/label/GuiTextures.h>

namespace Vorl
{

/// Turns draw lists into work for the graphics card, and keeps what that takes from frame to frame. A GuiOverlay
/// calls it for a window; it ends before the renderer whose memory it draws from.
///
///     recorder.Record( context, window, *gui.GetDrawList() );
class GuiRecorder
{
public:
    GuiRecorder();
    ~GuiRecorder();

    /// Stretches the list over a target that the context has set, with its whole viewport. Neighbouring runs that
    /// look alike share a draw, and a picture that is missing shows the error texture. For the thread that draws,
    /// once a frame, while the frame's GPU memory is mapped.
    void Record( RenderContext& context, const Ogre::DrawTarget& target, const GuiDrawList& list );

private:
    /// Runs that are drawn at once.
    struct Batch
    {
        GuiTextures::Brush brush;
        Math::Aabb2 clip;               ///< in whole pixels of the target
        const GuiTextStyleDef* effects; ///< null without any
        float effectScale;
        std::uint32_t firstIndex;
        std::uint32_t indexCount;
    };

    void MakeBatches( const GuiDrawList& list, Math::Vector2 targetSize, float seconds );
    /// Answers where the indices begin in their buffer.
    std::size_t CopyGeometry( const GuiDrawList& list );
    void Draw( Ogre::RenderContext& context, const GuiLayer& layer );

    GuiPrograms m_programs;
    GuiTextures m_textures;
    Vector<Batch> m_batches;
    std::unique_ptr<Ogre::VertexData> m_vertices;
    Ogre::IndexData m_indices;
};

} // namespace Vorl
