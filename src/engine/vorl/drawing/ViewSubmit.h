#pragma once

#include <contrib/ogre/material/ProgramParameters.h>
#include <vorl/drawing/FlatRenderableViewer.h>

/// The three ways to draw a batch. They write and bind its constants; the caller has set the pipeline state, the
/// textures and the current pass.
namespace Vorl
{

class RenderContext;

/// One renderable with the viewer that reads it, as programs ask it for parameters.
class FlatRenderableView final : public CustomParameterSource
{
public:
    FlatRenderableView( const void* flatRenderable, const FlatRenderableViewer& viewer )
        : m_flat( flatRenderable )
        , m_viewer( viewer )
    {
    }

    std::span<const float> FindCustomParameter( IdString name ) const override
    {
        return m_viewer.GetCustomParameter( m_flat, name );
    }

    /// Null when it has no parameters, so that nobody looks for any.
    const CustomParameterSource* GetIfAny() const
    {
        return m_viewer.GetNumCustomParameters( m_flat ) > 0 ? this : nullptr;
    }

private:
    const void* m_flat;
    const FlatRenderableViewer& m_viewer;
};

struct Submission
{
    const FlatRenderableViewer& viewer;
    RenderContext& context;
    ConcurrentPageAllocator& memory; ///< of the frame
    ViewQueue::Batch batch;
};

/// A draw for each entry, whose stages lie in one block of constants and are bound at offsets.
void DefaultViewSubmit( const Submission& submission );

/// DefaultViewSubmit with a block for each stage.
void DefaultViewSubmitSeparateConstants( const Submission& submission );

/// As few draws as there can be, with the constants of their first entry. The first buffer of the vertex program has,
/// for each instance, the program's instanced constant if there is one, and three rows of each matrix.
void DefaultViewSubmitInstanced( const Submission& submission, bool bindsAtOffsets );

/// By which the history keeps the matrices of an entry.
std::uint64_t GetHistoryKey( const PassSubmitEntry& entry );

/// By which those of the last frame are looked up: what has been teleported has none.
std::uint64_t GetKeyOfLastFrame( const PassSubmitEntry& entry );

} // namespace Vorl
